/*
 * Forwards the calls of the world's thread to the render thread, numbers the snapshots and decides
 * when a change of devices needs a restart.
 */
#include "RenderEngine.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <utility>

namespace engine {

// The thread keeps a reference to observers_, which is declared before it and so outlives it.
RenderEngine::RenderEngine(const std::set<RenderDevice>& devices) : thread_(devices, observers_) {}

void RenderEngine::Restart() {
  spdlog::info("Restarting the render engine.");
  thread_.Stop();
  thread_.Start();
}

bool RenderEngine::SetActiveDevices(const std::set<RenderDevice>& devices) {
  const std::set<RenderDevice>& active = thread_.GetDevices();
  // Compares ids only, so a new thread count alone still passes as the same devices and is looked
  // at below.
  const bool same_devices = std::ranges::equal(active, devices, {}, &RenderDevice::id, &RenderDevice::id);

  if (same_devices) {
    // Only one thing about a device can change.
    if (devices.size() != 1 || devices.begin()->type != RenderDeviceType::kCpu) return false;
    const auto old_count = active.begin()->threads;
    const auto new_count = devices.begin()->threads;
    if (old_count == new_count) return false;
    spdlog::info("Restarting engine because CPU thread count changed from {} to {}.", old_count, new_count);
  } else {
    spdlog::info("Restarting engine because render devices changed");
  }

  // The render thread reads its devices while it runs, so it has to be gone before they are
  // replaced. Restart then finds nothing to stop and starts it, even if the engine was stopped
  // before.
  thread_.Stop();
  thread_.SetDevices(devices);
  Restart();
  return true;
}

void RenderEngine::Update(std::shared_ptr<const world::RenderData> snapshot) {
  // Goes on counting across restarts, so no two snapshots share a level.
  ++update_level_;
  spdlog::debug("Update scene-update-level={}", update_level_);
  thread_.Push(update_level_, std::move(snapshot));
}

}  // namespace engine
