/*
 * Runs the whole path tracing system on a small scene and judges it by its pictures, its reported
 * state and its update levels. A test edits a component, marks the entity dirty and steps the
 * system, which submits the change under a new level; the render state and the output each carry
 * the level they belong to, and comparing these with the submitted one tells old results from new.
 * Requests such as pausing or changing devices are placed in the world's context and picked up by
 * a step. Rendering goes on beside the test, so tests wait for conditions with Render or
 * StepUntil.
 */
#include "pathtracing/PathTracingSystem.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "TemporaryFolder.h"
#include "TestScene.h"
#include "world/rendering/AvailableRenderDevices.h"

namespace engine {
namespace {

using cgmath::RgbColor;

// The tolerance is absolute and holds for each channel by itself.
void ExpectNear(const RgbColor<float>& actual, const RgbColor<float>& expected, float tolerance, const char* what) {
  EXPECT_NEAR(actual.r, expected.r, tolerance) << what;
  EXPECT_NEAR(actual.g, expected.g, tolerance) << what;
  EXPECT_NEAR(actual.b, expected.b, tolerance) << what;
}

TEST(PathTracingSystem, RendersTheWorld) {
  TestScene scene(64);
  scene.Start();
  ASSERT_TRUE(scene.Render());

  const world::PathTraceOutput& output = scene.Output();
  // Equal levels prove that the picture shows the latest state of the world and not an earlier
  // one.
  EXPECT_EQ(output.stats.scene_update_level, scene.SubmittedLevel());
  EXPECT_EQ(output.stats.samples, 64u);
  EXPECT_EQ(output.stats.target_samples, 64u);
  EXPECT_EQ(output.size, (cgmath::Size<int>{32, 32}));
  EXPECT_EQ(output.image->GetSize(), output.size);
  // The floor is one square, made of two triangles.
  EXPECT_EQ(scene.State().pre_processing.triangle_count, 2u);
  // A red floor under a white sky.
  EXPECT_GT(scene.Center().r, 0.8f);
  EXPECT_LT(scene.Center().g, 0.2f);
}

// The information views make every change visible in exact numbers.
TEST(PathTracingSystem, EveryKindOfChangeShowsInTheNextPicture) {
  TestScene scene(1);
  auto& method = scene.method.Get<world::RenderMethodData>();
  method.method = world::RenderMethod::kAlbedo;
  scene.Start();
  ASSERT_TRUE(scene.Render());
  const RgbColor<float> first = scene.Center();
  EXPECT_GT(first.r, 2 * first.g);

  // The cases build on each other, so their order matters: each expected value includes the
  // changes before it. Every change returns the entity it touched, which the loop then marks
  // dirty.
  const struct {
    const char* what;
    std::function<world::Entity()> change;
    RgbColor<float> expected;
  } cases[] = {
      {"the method",
       [&] {
         method.method = world::RenderMethod::kWorldCoordinates;
         return scene.method;
       },
       {0.5f, 0.5f, 0}},
      {"the object",
       [&] {
         scene.floor.Get<world::Object>().object_to_world.t.z = 2;
         return scene.floor;
       },
       {0.5f, 0.5f, 2}},
      {"the camera",
       [&] {
         auto& look_at = scene.camera.Get<world::Camera>().look_at;
         // Position and target move together, which keeps the direction of view. Only the x under
         // the centre changes, from 0.5 to 0.25.
         look_at.position.x = look_at.target.x = 0.25f;
         return scene.camera;
       },
       {0.25f, 0.5f, 2}},
      {"the mesh",
       [&] {
         world::TriangleMesh raised = MakeSquare();
         // The object already stands at z = 2, so vertices at z = 1 end up at 2 + 1 = 3 in the
         // world.
         for (cgmath::Point3f& vertex : raised.vertex) vertex.z = 1;
         scene.square.Get<world::Mesh>() = MakeMesh(raised);
         return scene.square;
       },
       {0.25f, 0.5f, 3}},
      {"geometric normals",
       [&] {
         method.method = world::RenderMethod::kGeometricNormals;
         return scene.method;
       },
       {0, 0, 1}},
  };
  for (const auto& [what, change, expected] : cases) {
    change().MarkDirty();
    ASSERT_TRUE(scene.Render()) << what;
    ExpectNear(scene.Center(), expected, 0.04f, what);
  }
}

TEST(PathTracingSystem, ChangedColoursAndLightsShow) {
  TestScene scene(16);
  scene.Start();
  ASSERT_TRUE(scene.Render());

  scene.floor_color.Get<world::Texture>().data = world::ConstantTexture{{0, 1, 0}};
  // Only the texture is marked dirty; the change has to reach the picture through the material
  // that uses it.
  scene.floor_color.MarkDirty();
  ASSERT_TRUE(scene.Render());
  EXPECT_GT(scene.Center().g, 0.8f);
  EXPECT_LT(scene.Center().r, 0.2f);

  scene.environment.Get<world::EnvironmentData>().enabled = false;
  scene.environment.MarkDirty();
  ASSERT_TRUE(scene.Render());
  // With the sky off nothing gives light, so the centre is exactly black and needs no tolerance.
  EXPECT_EQ(scene.Center(), RgbColor<float>());

  world::Light sun;
  sun.data = world::DirectionalLight{};
  // Creating and deleting the light must show by themselves; neither is followed by MarkDirty.
  const world::Entity light = world::CreateLightEntity(scene.world, "Sun", sun, cgmath::kIdentityTransform);
  ASSERT_TRUE(scene.Render());
  EXPECT_GT(scene.Center().g, 1);

  world::DeleteLightEntity(scene.world, light);
  ASSERT_TRUE(scene.Render());
  EXPECT_EQ(scene.Center(), RgbColor<float>());
}

TEST(PathTracingSystem, ClearsThePictureOfTheOldSceneAtOnce) {
  TestScene scene(2);
  scene.Start();
  ASSERT_TRUE(scene.Render());
  scene.camera.Get<world::Camera>().resolution = {48, 16};
  ASSERT_TRUE(scene.StepUntil([&] { return scene.Output().stats.scene_update_level == scene.SubmittedLevel(); }));
  // Whether a first frame is there yet depends on timing, so no image is fine. An image of the old
  // size under the new level is not.
  if (scene.Output().image) {
    EXPECT_EQ(scene.Output().image->GetSize(), (cgmath::Size<int>{48, 16}));
  }
  ASSERT_TRUE(scene.Render());
  EXPECT_EQ(scene.Output().size, (cgmath::Size<int>{48, 16}));
}

TEST(PathTracingSystem, APauseHoldsTheRenderAndTheChanges) {
  // So many samples that the render is still going when the pause arrives.
  TestScene scene(1'000'000);
  scene.Start();
  ASSERT_TRUE(scene.StepUntil([&] { return scene.Output().image != nullptr; }));

  scene.world.ctx().emplace<world::PauseRenderingRequest>();
  scene.Step();
  ASSERT_EQ(scene.State().state, world::RenderState::kPaused);
  const std::uint32_t level = scene.State().update_level;
  scene.floor.MarkDirty();
  // Gives the render thread time to take up the change, which it must not do while paused.
  for (int i = 0; i < 20; ++i) {
    scene.Step();
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  // The edit is submitted and waits one level ahead, while the render state stays at the level it
  // was paused on.
  EXPECT_EQ(scene.State().update_level, level);
  EXPECT_EQ(scene.SubmittedLevel(), level + 1);

  scene.world.ctx().emplace<world::ResumeRenderingRequest>();
  // Resuming has to pick up the waiting edit, and not just carry on with the old scene.
  EXPECT_TRUE(scene.StepUntil([&] {
    return scene.State().update_level == level + 1 && scene.State().state == world::RenderState::kRendering;
  }));
}

TEST(PathTracingSystem, RendersOnWithOtherDevices) {
  TestScene scene(64);
  scene.Start();
  ASSERT_TRUE(scene.Render());
  const std::uint32_t level = scene.SubmittedLevel();

  // Saved settings that change nothing for the renderer leave it alone.
  scene.world.ctx().emplace<world::UpdateRenderDevicesRequest>();
  scene.Step();
  EXPECT_EQ(scene.SubmittedLevel(), level);

  // One thread more is a real difference, so the same request now submits a new level, without any
  // entity being marked dirty.
  scene.world.ctx().get<config::AppSettings>().number_of_render_threads += 1;
  scene.world.ctx().emplace<world::UpdateRenderDevicesRequest>();
  scene.Step();
  EXPECT_EQ(scene.SubmittedLevel(), level + 1);
  ASSERT_TRUE(scene.Render());
  EXPECT_GT(scene.Center().r, 0.8f) << "the picture came back by itself";
}

// Stands for whatever may go wrong on the render thread, memory that runs out above all.
TEST(PathTracingSystem, RendersOnAfterAnException) {
  TestScene scene(64);
  scene.Start();
  ASSERT_TRUE(scene.Render());

  // Replacing the value of a variant can leave it with none if the new one throws while it is
  // made. Such a light can still be put into the world, but std::visit throws on it.
  struct ThrowsWhenConverted {
    operator world::SpotLight() const { throw std::runtime_error("no light"); }
  };
  world::Light broken;
  EXPECT_THROW(broken.data.emplace<world::SpotLight>(ThrowsWhenConverted()), std::runtime_error);
  ASSERT_TRUE(broken.data.valueless_by_exception());
  const world::Entity light = world::CreateLightEntity(scene.world, "", broken, cgmath::kIdentityTransform);
  ASSERT_TRUE(scene.StepUntil([&] { return scene.State().state == world::RenderState::kFailed; }));
  // The failure is reported for the newest level, and the picture of the scene before it is gone.
  EXPECT_EQ(scene.State().update_level, scene.SubmittedLevel());
  EXPECT_NE(scene.State().error, "");
  EXPECT_EQ(scene.Output().image, nullptr);

  // Taking the cause away is enough: the same system renders again and clears its error.
  world::DeleteLightEntity(scene.world, light);
  ASSERT_TRUE(scene.Render());
  EXPECT_EQ(scene.State().error, "");
  EXPECT_GT(scene.Center().r, 0.8f);
}

// Only objects move; the scene's camera stays as it is.
TEST(PathTracingSystem, TheAutomaticFocusFollowsTheObjects) {
  TestScene scene(64);
  scene.method.Get<world::RenderMethodData>().method = world::RenderMethod::kTextureCoordinates;
  auto& camera = scene.camera.Get<world::Camera>();
  camera.projection_type = world::ProjectionType::kPerspective;
  camera.perspective_horizontal_fov_deg = 30;
  camera.perspective_auto_focus = true;
  camera.perspective_enable_dof = true;
  // A wide lens blurs everything out of focus, so the floor's edge stays sharp only if the focus
  // moves along with it.
  camera.perspective_lens_radius = 0.3f;
  scene.Start();

  // Blue is 1 wherever there is a surface.
  for (const float height : {0.0f, 2.0f, -3.0f}) {
    // Its left edge stands three quarters of a pixel left of pixel 10 at any height.
    const float half_width = 5.75f / 16 * std::tan(cgmath::DegreesToRadians(15)) * (5 - height);
    // The camera is 5 above the ground, and half its picture is 16 pixels and 15 degrees wide.
    // Heights 0, 2 and -3 give half widths of about 0.48, 0.29 and 0.77, so the floor looks
    // equally large each time and only a wrong focus can change these pixels. Scaling comes first,
    // then the move that centres the square on 0.5, 0.5.
    scene.floor.Get<world::Object>().object_to_world =
        cgmath::Translation({0.5f - half_width, 0.5f - half_width, height}) *
        cgmath::Scaling({2 * half_width, 2 * half_width, 1});
    scene.floor.MarkDirty();
    ASSERT_TRUE(scene.Render());
    // Pixel 11 lies wholly on the floor and pixel 9 wholly beside it; blur would mix the two.
    EXPECT_GT(scene.Pixel(11, 16).b, 0.95f) << height;
    EXPECT_LT(scene.Pixel(9, 16).b, 0.05f) << height;
  }
}

TEST(PathTracingSystem, WritesAFileForEachShader) {
  TestScene scene(1);
  scene.Start();
  ASSERT_TRUE(scene.Render());
  const TemporaryFolder folder;
  scene.world.ctx().emplace<world::DumpShaderGraphsInDotFormatRequest>(folder / "graphs");
  // One step has to be enough for the files to be written, into a folder the test doesn't create.
  scene.Step();
  const std::string name = fmt::format("shader_{}.dot", scene.floor_material.Get<util::UUID>());
  EXPECT_TRUE(std::filesystem::exists(folder / "graphs" / name));
}

TEST(PathTracingSystem, LeavesNothingOfItselfInTheWorld) {
  TestScene scene;
  EXPECT_TRUE(scene.world.ctx().contains<world::AvailableRenderDevices>());
  // The device list is there before any Start, and OnDestroy has to take it out again.
  scene.system.OnDestroy(scene.world);
  EXPECT_FALSE(scene.world.ctx().contains<world::AvailableRenderDevices>());
}

TEST(PathTracingSystem, EnginesRenderSideBySide) {
  const auto render = [] {
    TestScene scene(8);
    scene.Start();
    // The step hands the scene over; after that the thread only waits, for a minute at most.
    scene.Step();
    return scene.system.WaitForRenderCompletion(std::chrono::minutes(1), {});
  };
  std::vector<RenderCompletion> results(4);
  {
    // Leaving this block joins the threads, so all results are in before they are compared. The
    // vector has its full size beforehand, which keeps the references to its elements valid.
    std::vector<std::jthread> threads;
    for (RenderCompletion& result : results) threads.emplace_back([&] { result = render(); });
  }
  EXPECT_EQ(results, std::vector(4, RenderCompletion::kDone));
}

TEST(PathTracingUnderEdits, ShowsFramesUnderTheirOwnLevelAndNeverAsDone) {
  TestScene scene(1, {320, 240});
  scene.Start();
  std::set<std::uint32_t> levels_shown;

  // An edit in every frame, so that each render is overtaken.
  ASSERT_TRUE(scene.StepUntil([&] {
    const auto& [image, stats, size] = scene.Output();
    if (image) levels_shown.insert(stats.scene_update_level);
    if (image && stats.scene_update_level < scene.State().update_level) {
      // A frame older than the current level must not look finished. With a target of one sample,
      // that leaves a count of 0.
      EXPECT_LT(stats.samples, stats.target_samples);
    }
    // No value changes here; the mark alone has to raise the level. The loop ends once frames of
    // ten different levels were seen, so constant edits must not starve the picture.
    scene.camera.MarkDirty();
    return levels_shown.size() >= 10;
  }));
}

}  // namespace
}  // namespace engine
