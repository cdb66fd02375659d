#include "world/rendering/RenderDevice.h"

#include <algorithm>

#include "config/AppSettings.h"

namespace world {

bool SelectGpusForRendering(config::AppSettings& settings, const std::set<engine::RenderDevice>& gpus) {
  if (gpus.empty()) return false;

  auto& enabled = settings.enabled_gpu_device_ids;
  if (std::ranges::any_of(gpus, [&](const auto& gpu) { return enabled.contains(gpu.id); })) return false;
  // The user has had a choice of GPUs before and switched them off.
  if (!settings.use_gpu_rendering && !enabled.empty()) return false;

  for (const auto& gpu : gpus) enabled.insert(gpu.id);
  settings.use_gpu_rendering = true;
  return true;
}

}  // namespace world
