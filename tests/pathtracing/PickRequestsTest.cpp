/*
 * Puts pick requests into the world's context and checks what one step of the scene makes of them.
 * Focus, near clip and material requests write their answer into the scene, while info and probe
 * requests leave a result in the context. The fixture has already rendered once when a test
 * begins, so a request can be answered in the very next step.
 */
#include <gtest/gtest.h>

#include "TestScene.h"
#include "world/rendering/Picking.h"
#include "world/rendering/RenderRequests.h"

namespace engine {
namespace {

using world::ProjectionType;

// Five metres above the floor, which fills the view.
class PickRequests : public testing::Test {
 protected:
  PickRequests() {
    Camera().projection_type = ProjectionType::kPerspective;
    Camera().perspective_horizontal_fov_deg = 90;
    // The unit square becomes a floor from -50 to 50 in x and y, so even a ray through the corner
    // of the picture hits it.
    scene.floor.Get<world::Object>().object_to_world =
        cgmath::Translation({-50, -50, 0}) * cgmath::Scaling({100, 100, 1});
    scene.Start();
    scene.Render();
  }

  world::Camera& Camera() { return scene.camera.Get<world::Camera>(); }

  template <class Request>
  void Ask(cgmath::Tuple2<int> pixel) {
    // The request must be gone after a single step. A test where it may wait longer can't use this
    // helper.
    scene.world.ctx().emplace<Request>(pixel);
    scene.Step();
    EXPECT_FALSE(scene.world.ctx().contains<Request>());
  }

  TestScene scene;
};

TEST_F(PickRequests, FocusAndClipAtTheDepthOfThePoint) {
  // The corner of the picture is much farther away than five metres.
  Ask<world::DofPickRequest>({0, 0});
  // Focus and clip are measured along the view axis, so the corner gives 5 and not the length of
  // its slanted ray.
  EXPECT_NEAR(Camera().perspective_focal_distance, 5, 1e-3);
  Ask<world::NearClipPickRequest>({0, 0});
  EXPECT_NEAR(Camera().near_clip_depth, 5, 1e-3);
}

TEST_F(PickRequests, SelectTheMaterial) {
  scene.world.ctx().emplace<world::SelectedMaterial>();
  Ask<world::MaterialPickRequest>({16, 16});
  EXPECT_EQ(scene.world.ctx().get<world::SelectedMaterial>().id, scene.floor_material.Get<util::UUID>());
}

TEST_F(PickRequests, AnswerQuestions) {
  Ask<world::InfoPickRequest>({16, 16});
  EXPECT_NEAR(scene.world.ctx().get<world::PickingResult>().depth, 5, 1e-3);

  Ask<world::ProbePickRequest>({0, 16});
  const auto& answer = scene.world.ctx().get<world::ProbePickResult>();
  EXPECT_EQ(answer.pixel, (cgmath::Tuple2<int>{0, 16}));
  ASSERT_TRUE(answer.result);
  // The eye is above x = 0.5. At 45 degrees to the left the ray lands 5 metres away, at 0.5 - 5 =
  // -4.5.
  EXPECT_NEAR(answer.result->position.x, -4.5, 1e-3);
  // Unlike the focus distance this is the length of the ray: sqrt(5 * 5 + 5 * 5).
  EXPECT_NEAR(answer.result->depth, std::sqrt(50), 1e-3);
}

TEST_F(PickRequests, OfAPausedRenderCountInItsOwnSize) {
  scene.world.ctx().emplace<world::PauseRenderingRequest>();
  Camera().resolution = {64, 320};
  scene.camera.MarkDirty();
  scene.Step();
  // The request brings the size its pixel counts in. Row 160 of 320 is the middle, hence y = 0.5
  // below, and column 0 is again the left edge.
  scene.world.ctx().emplace<world::ProbePickRequest>(cgmath::Tuple2<int>{0, 160}, Camera().resolution);
  scene.Step();
  const auto& answer = scene.world.ctx().get<world::ProbePickResult>();
  EXPECT_EQ(answer.pixel, (cgmath::Tuple2<int>{0, 160}));
  EXPECT_NEAR(answer.result->position.x, -4.5, 1e-3);
  EXPECT_NEAR(answer.result->position.y, 0.5, 1e-3);
}

TEST_F(PickRequests, AMissChangesNothingButIsToldToWhoAsked) {
  scene.floor.Get<world::Object>().visible = false;
  scene.floor.MarkDirty();
  scene.Render();
  Ask<world::DofPickRequest>({16, 16});
  Ask<world::NearClipPickRequest>({16, 16});
  // Both are the values from before the requests, so a miss must not write a depth of its own.
  EXPECT_EQ(Camera().perspective_focal_distance, 1);
  EXPECT_EQ(Camera().near_clip_depth, 0);
  Ask<world::InfoPickRequest>({16, 16});
  EXPECT_FALSE(scene.world.ctx().get<world::PickingResult>().hit);

  scene.system.OnDestroy(scene.world);
  // Without a renderer the request is still taken and answered, with an empty result, so whoever
  // asked doesn't wait forever.
  Ask<world::ProbePickRequest>({16, 16});
  EXPECT_FALSE(scene.world.ctx().get<world::ProbePickResult>().result) << "nothing renders";
}

TEST_F(PickRequests, WaitInTheContextWhileALargeSceneIsMadeReady) {
  for (int i = 0; i < 5000; ++i) {
    // The squares lie at z = -1 and deeper, all below the floor, so the right answer stays 5.
    world::CreateObjectEntity(scene.world,
                              MakeObject(scene.square.Get<util::UUID>(), cgmath::Translation({0, 0, -1.0f - i})));
  }
  scene.Render();

  scene.world.ctx().emplace<world::DofPickRequest>(cgmath::Tuple2<int>{0, 0});
  scene.Step();
  // One step is too short to prepare so many objects. The request must stay in place instead of
  // being dropped or answered from the old scene.
  EXPECT_TRUE(scene.world.ctx().contains<world::DofPickRequest>());

  ASSERT_TRUE(scene.StepUntil([&] { return !scene.world.ctx().contains<world::DofPickRequest>(); }));
  EXPECT_NEAR(Camera().perspective_focal_distance, 5, 1e-3);
}

}  // namespace
}  // namespace engine
