/*
 * Runs one long test in which random edits hit a scene while it renders. Each round may make an
 * edit, advances the scene by one step and checks that the level of the output fits that of the
 * engine. Entities are added in groups that refer to each other and removed singly, so references
 * often lead nowhere. At the end a plain render must still succeed.
 */
#include <gtest/gtest.h>

#include <functional>
#include <random>
#include <vector>

#include "TestScene.h"
#include "world/images/ImageData.h"
#include "world/rendering/Picking.h"
#include "world/scatter/ScatterInstances.h"

namespace engine {
namespace {

// Edits at random while the engine renders. It is meant for the thread sanitizer; without one it still checks that no
// frame of an old scene passes for the new one.
TEST(PathTracingStress, SurvivesRandomEdits) {
  TestScene scene(64);
  // Short light paths let frames finish between the edits.
  scene.method.Get<world::RenderMethodData>().gi_max_diffuse_depth = 1;
  scene.Start();

  static std::mt19937 random(7);  // a repetition goes on with other edits
  // A number from 0 to below - 1.
  const auto pick = [&](int below) { return static_cast<int>(random() % below); };
  auto& context = scene.world.ctx();

  // What comes goes again, often before what refers to it: an image, a texture, a material, a mesh, an object, a lamp
  // and a scatter.
  std::vector<world::Entity> guests;
  const auto invite = [&] {
    // The id of the guest added last. The order of the lines below matters: each use has to come
    // before the next guest is added.
    const auto id = [&] { return guests.back().Get<util::UUID>(); };
    const auto pixels = std::make_shared<std::vector<std::uint8_t>>(16, std::uint8_t{99});
    world::ImageData image = world::MakeImageDataSource("pixels.png", world::ImageSource::kSketchUp);
    image.image = std::make_shared<const imaging::Image<unsigned char>>(pixels, cgmath::Size<int>{2, 2}, 8,
                                                                        imaging::PixelFormat::Channels::kRGBA);
    guests.push_back(world::CreateImageEntity(scene.world, image));
    // Still the image's id here, as the texture follows one line later.
    if (pick(2)) scene.environment.Get<world::EnvironmentData>().data = world::TextureEnvironment{.image_id = id()};
    guests.push_back(world::CreateTextureEntity(scene.world, {world::ImageTexture{.image_id = id()}}));
    world::Material material;
    material.color_id = id();
    material.emission.enabled = pick(2);
    guests.push_back(world::CreateMaterialEntity(scene.world, "Guest", material));
    world::Object object = MakeObject(util::UUID(), cgmath::Translation({0, 0, 0.1f * pick(20)}));
    // Taken while the material is the last guest. The mesh is added next and supplies the other
    // id.
    object.material_id = id();
    guests.push_back(world::CreateMeshEntity(scene.world, MakeMesh(MakeSquare())));
    object.mesh_id = id();
    auto copies = std::make_shared<world::ScatterInstanceData>();
    copies->sources.push_back({.mesh_id = id()});
    // Between 0 and 49 copies, so a scatter may also be empty.
    copies->transforms.resize(pick(50), cgmath::Scaling({0.1f, 0.1f, 0.1f}));
    // Each copy needs an index of its source. The new entries are 0, which is the only source.
    copies->source_index.resize(copies->transforms.size());
    guests.push_back(scene.world.CreateEntity("Scatter"));
    guests.back().Emplace<world::ScatterInstances>(copies);
    guests.push_back(world::CreateObjectEntity(scene.world, object));
    guests.push_back(world::CreateLightEntity(scene.world, "Lamp", {}, cgmath::Translation({0, 0, 2})));
  };
  const auto dismiss = [&] {
    if (guests.empty()) return;
    // Moves a random guest to the end, where it can be removed without shifting the rest.
    std::swap(guests[pick(static_cast<int>(guests.size()))], guests.back());
    scene.world.DeleteEntity(guests.back());
    guests.pop_back();
    // The kind of the deleted entity isn't looked up, so the notices are given for all four kinds.
    context.emplace<world::MeshDeleted>();
    context.emplace<world::ObjectDeleted>();
    context.emplace<world::LightDeleted>();
    context.emplace<world::ScatterDeleted>();
  };

  // An entry listed more than once is drawn more often. One invitation brings seven guests and a
  // dismissal takes one, so four dismissals only slow the growth. Resuming is listed twice so that
  // pauses don't last.
  const std::vector<std::function<void()>> edits = {
      invite,
      dismiss,
      dismiss,
      dismiss,
      dismiss,
      [&] { scene.floor.Get<world::Object>().object_to_world.t.z = 0.1f * pick(10), scene.floor.MarkDirty(); },
      [&] { scene.floor.Get<world::Object>().visible ^= true, scene.floor.MarkDirty(); },
      [&] { scene.square.Get<world::Mesh>() = MakeMesh(MakeSquare()), scene.square.MarkDirty(); },
      [&] { scene.floor_color.Get<world::Texture>().data = world::ConstantTexture{}, scene.floor_color.MarkDirty(); },
      [&] { scene.environment.Get<world::EnvironmentData>().enabled ^= true, scene.environment.MarkDirty(); },
      [&] {
        // With 0 there is no picture at all, and 300 is far larger than the rest. No mark is
        // needed for a change of the resolution.
        const int sizes[] = {0, 1, 8, 16, 32, 300};
        scene.camera.Get<world::Camera>().resolution = {sizes[pick(6)], sizes[pick(6)]};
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
        // The pixel may lie outside the picture, which can be as small as one pixel or empty.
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
    // Two rounds in three make no edit, which gives renders the chance to get further before the
    // next one.
    if (pick(3) == 0) edits[pick(static_cast<int>(edits.size()))]();
    scene.Step();

    const world::PathTraceOutput& output = scene.Output();
    // A frame that was overtaken keeps its own level and is never done.
    if (output.stats.scene_update_level != scene.State().update_level) {
      // An output may lag behind the engine but can't be ahead of it.
      EXPECT_LT(output.stats.scene_update_level, scene.State().update_level);
      // Had it reached all its samples, an old scene would pass for a finished picture of the new
      // one.
      EXPECT_LT(output.stats.samples, output.stats.target_samples);
    } else if (output.image) {
      EXPECT_EQ(output.stats.scene_update_level, scene.State().frame.update_level);
    }
    // Up to three milliseconds, so edits meet the render at ever different moments.
    std::this_thread::sleep_for(std::chrono::microseconds(pick(3000)));
  }

  // The edits may have left the render paused or the picture empty, and then it could never
  // finish.
  context.emplace<world::ResumeRenderingRequest>();
  scene.camera.Get<world::Camera>().resolution = {40, 24};
  ASSERT_TRUE(scene.Render());
  // The size proves that the last change reached the output and that no earlier picture was left
  // standing.
  EXPECT_EQ(scene.Output().size, (cgmath::Size<int>{40, 24}));
}

}  // namespace
}  // namespace engine
