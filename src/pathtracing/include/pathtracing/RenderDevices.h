#pragma once

#include <optional>
#include <set>
#include <string>

#include "util/Path.h"
#include "world/rendering/RenderDevice.h"

// The devices that the render library offers. All functions are safe on any thread.
namespace engine {

// Prepares the render library, the first time in the process. Nothing renders without it.
void InitRendering(const util::Path& resources_dir);
bool IsRenderingInitialized();

RenderDevice GetFirstCpuDevice();
std::set<RenderDevice> GetGpuDevices();

// The GPUs that the user enabled, or else the CPU.
std::set<RenderDevice> CreateActiveDeviceSet(const std::optional<std::set<std::string>>& enabled_ids, bool use_gpu,
                                             int cpu_threads);

// For the log.
std::string GetLabel(const RenderDevice& device);

}  // namespace engine
