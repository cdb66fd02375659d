#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>

#include "animation/AnimationPlan.h"
#include "world/rendering/SaveRequests.h"
#include "world/scene/Camera.h"
#include "world/systems/ISystem.h"

namespace application {

// Renders the host's scenes as a numbered series of pictures: moves the camera, waits for the finished render, asks for
// its file and goes on. At the end, or when a file can't be written, the scene is as it was.
class AnimationSystem final : public ISystem {
 public:
  void OnInit(world::World&) override {}
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World& world) override;

 private:
  struct Running {
    world::SketchUpAnimation settings;
    AnimationPlan plan;
    int rendered_frames = 0;
    std::chrono::steady_clock::time_point start;
    // Of the present frame.
    world::Camera camera;
    int samples_per_pixel = 0;
    std::shared_ptr<const world::SaveProgress> last_save;
    // Frames of this update level show the camera where it is now. Known once the path tracer has seen it.
    std::optional<std::uint32_t> camera_level;
  };

  void Start(world::World& world);
  void ApplyOverrides(world::World& world);
  void ApplyFrame(world::World& world);
  bool IsFrameChanged(const world::World& world) const;
  void Advance(world::World& world);
  void Finish(world::World& world, bool completed);

  std::optional<Running> running_;
};

}  // namespace application
