#pragma once

#include <set>
#include <string>

#include "device/device.h"
#include "world/rendering/RenderDevice.h"
#include "world/rendering/RenderEvents.h"

namespace engine {

RenderDevice MakeRenderDevice(const ccl::DeviceInfo& info);

// What the render library calls the device that these make together.
ccl::DeviceInfo ChooseSessionDevice(const std::set<RenderDevice>& devices);
ccl::DeviceInfo GetCpuDeviceInfo();

namespace detail {

// How far a GPU is with its kernels, as its status text tells it.
KernelLoadingData ParseKernelLoadingStatus(const std::string& status);

}  // namespace detail
}  // namespace engine
