#pragma once

#include <set>

#include "world/rendering/RenderDevice.h"

namespace world {

// Context value: what could render and what kind of device does.
struct AvailableRenderDevices {
  engine::RenderDevice cpu_device;
  std::set<engine::RenderDevice> gpu_devices;
  bool gpu_active = false;
};

}  // namespace world
