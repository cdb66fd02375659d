#include <gtest/gtest.h>

#include <functional>
#include <random>
#include <vector>

#include "TestScene.h"
#include "world/Picking.h"

namespace engine {
namespace {

// Edits at random while the engine renders. It is meant for the thread sanitizer; without one it still checks that no
// frame of an old scene passes for the new one.
TEST(PathTracingStress, SurvivesRandomEdits) {
  TestScene scene(64);
  scene.method.Get<world::RenderMethodData>().gi_max_diffuse_depth = 1;
  scene.Start();

  std::mt19937 random(7);
  const auto pick = [&](int below) { return static_cast<int>(random() % below); };
  auto& context = scene.world.ctx();
  const std::vector<std::function<void()>> edits = {
      [&] { scene.floor.Get<world::Object>().object_to_world.t.z = 0.1f * pick(10), scene.floor.MarkDirty(); },
      [&] { scene.floor.Get<world::Object>().visible ^= true, scene.floor.MarkDirty(); },
      [&] { scene.square.Get<world::Mesh>() = MakeMesh(MakeSquare()), scene.square.MarkDirty(); },
      [&] { scene.floor_color.Get<world::Texture>().data = world::ConstantTexture{}, scene.floor_color.MarkDirty(); },
      [&] { scene.environment.Get<world::EnvironmentData>().enabled ^= true, scene.environment.MarkDirty(); },
      [&] {
        scene.camera.Get<world::Camera>().resolution = {8 + 8 * pick(4), 8 + 8 * pick(4)};
      },
      [&] { scene.camera.Get<world::Camera>().perspective_auto_focus ^= true, scene.camera.MarkDirty(); },
      [&] {
        scene.method.Get<world::RenderMethodData>().method = static_cast<world::RenderMethod>(pick(7));
        scene.method.MarkDirty();
      },
      [&] { context.emplace<world::PauseRenderingRequest>(); },
      [&] { context.emplace<world::ResumeRenderingRequest>(); },
      [&] { context.emplace<world::ResumeRenderingRequest>(); },
      [&] {
        context.emplace<world::InfoPickRequest>(cgmath::Tuple2<int>{pick(32), pick(32)});
      },
      [&] {
        if (pick(8) > 0) return;  // a restart takes its time
        context.get<config::AppSettings>().number_of_render_threads = 1 + pick(3);
        context.emplace<world::UpdateRenderDevicesRequest>();
      },
  };

  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(3);
  while (std::chrono::steady_clock::now() < end) {
    if (pick(3) == 0) edits[pick(static_cast<int>(edits.size()))]();
    scene.Step();

    const world::PathTraceOutput& output = scene.Output();
    EXPECT_EQ(output.stats.scene_update_level, scene.State().update_level);
    if (output.image) {
      EXPECT_EQ(output.stats.scene_update_level, scene.State().frame.update_level);
    }
    std::this_thread::sleep_for(std::chrono::microseconds(pick(3000)));
  }

  context.emplace<world::ResumeRenderingRequest>();
  scene.camera.Get<world::Camera>().resolution = {40, 24};
  ASSERT_TRUE(scene.Render());
  EXPECT_EQ(scene.Output().size, (cgmath::Size<int>{40, 24}));
}

}  // namespace
}  // namespace engine
