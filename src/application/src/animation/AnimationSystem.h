#pragma once

#include <chrono>
#include <cstdint>
#include <optional>

#include "animation/AnimationPlan.h"
#include "world/systems/ISystem.h"

namespace application {

// Renders the host's scenes as a numbered series of pictures: moves the camera, waits for the finished render, asks for
// its file and goes on. At the end the scene is as it was.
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
    // Frames of this update level show the camera where it is now. Known once the path tracer has seen it.
    std::optional<std::uint32_t> camera_level;
  };

  void Start(world::World& world);
  void ApplyOverrides(world::World& world);
  void ApplyFrame(world::World& world);
  void Advance(world::World& world);
  void Finish(world::World& world, bool completed);

  std::optional<Running> running_;
};

}  // namespace application
