#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "world/Forward.h"
#include "world/scene/Camera.h"
#include "world/sketchup/SketchUpRequests.h"

namespace su {

// What flows back to the host. The host must not touch the world, so it reads these copies, from any thread.
class SharedData {
 public:
  // Copies what changed, and moves the waiting requests out of the world.
  void Publish(world::World& world);

  bool AreShadowsEnabled() const { return shadows_enabled_; }
  world::Camera GetCamera() const;
  // 0 until there was a preview. Who has seen a version gets its bytes or newer ones.
  std::uint64_t GetScatterPreviewVersion() const { return scatter_preview_version_; }
  // Packed 32-bit floats; never null.
  std::shared_ptr<const std::string> GetScatterPreview() const;

  // Each request is taken once, the oldest first.
  std::vector<world::SketchUpLightRequest> TakeLightRequests();
  std::vector<world::SketchUpCameraRequest> TakeCameraRequests();

 private:
  std::atomic<bool> shadows_enabled_ = false;
  std::atomic<std::uint64_t> scatter_preview_version_ = 0;

  mutable std::mutex mutex_;  // guards what follows
  world::Camera camera_snapshot_;
  std::shared_ptr<const std::string> scatter_preview_ = std::make_shared<const std::string>();
  std::vector<world::SketchUpLightRequest> light_requests_;
  std::vector<world::SketchUpCameraRequest> camera_requests_;
};

}  // namespace su
