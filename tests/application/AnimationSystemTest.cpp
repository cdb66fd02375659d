/*
 * Checks how scenes become a plan of numbered frames, and then the AnimationSystem that plays such
 * a plan. The system takes requests from the world's context, sets camera, samples and sun for a
 * frame, and asks for a PNG once a finished picture of just that state is there. The fixture's
 * RunFrame() plays the rest of the program: it raises the scene level after changes, delivers
 * pictures and answers save requests. Since it does so after the system's update, the system sees
 * each answer one call later.
 */
#include "animation/AnimationSystem.h"

#include <gmock/gmock.h>

#include "world/World.h"
#include "world/app/Notifications.h"
#include "world/rendering/EngineState.h"
#include "world/rendering/PostProcessingResults.h"
#include "world/rendering/RenderMethod.h"
#include "world/rendering/RenderRequests.h"
#include "world/rendering/SaveRequests.h"
#include "world/scene/Camera.h"
#include "world/scene/Light.h"

namespace application {
namespace {

using testing::ElementsAre;

// The camera stands at (x, 0, 0) and looks along y, so the x of a view tells which scene it
// belongs to, or how far a move has come.
world::SketchUpScene MakeScene(float x, double delay_seconds, double transition_seconds) {
  world::SketchUpScene scene;
  scene.include_in_animation = true;
  scene.delay_time = delay_seconds;
  scene.transition_time = transition_seconds;
  scene.camera.look_at = {{x, 0, 0}, {x, 1, 0}, {0, 0, 1}};
  return scene;
}

TEST(AnimationPlan, RestsAtEachSceneAndMovesBetweenThem) {
  struct Case {
    const char* what;
    double transition_seconds;
    int frames_per_second;
    std::optional<std::pair<int, int>> range;
    int first_frame, frame_count;
  };
  // At 24 frames a second the scenes rest for 1 s and 2 s, 24 and 48 frames, with the second
  // scene's move of 1.5 s, 36 frames, between them. A move of 0.01 s is 0.24 frames and vanishes:
  // 24 + 48 = 72. One of 0.05 s is 1.2 frames and gets two, one for each end: 74. Rate 0 counts as
  // 1, giving 1 + 2 + 2 = 5; rate 500 counts as 120, giving 120 + 180 + 240 = 540. Ranges include
  // both ends, are cut to frames 0 to 107 and keep at least one frame.
  const Case cases[] = {
      {"24 + 36 + 48 frames", 1.5, 24, {}, 0, 108},
      {"a move too short for a frame", 0.01, 24, {}, 0, 72},
      {"a move of one frame gets two", 0.05, 24, {}, 0, 74},
      {"at least one frame a second", 1.5, 0, {}, 0, 5},
      {"at most 120", 1.5, 500, {}, 0, 540},
      {"a range", 1.5, 24, {{30, 39}}, 30, 10},
      {"a range that ends before it begins", 1.5, 24, {{10, 5}}, 10, 1},
      {"a range that begins behind the end", 1.5, 24, {{500, 600}}, 107, 1},
      {"a range that ends behind the end", 1.5, 24, {{100, 600}}, 100, 8},
  };
  for (const Case& c : cases) {
    const world::SketchUpScenes scenes{.scenes = {MakeScene(0, 1, 0), MakeScene(1, 2, c.transition_seconds)}};
    const AnimationPlan plan =
        PlanAnimation(scenes, {.frames_per_second = c.frames_per_second, .frame_range = c.range});
    EXPECT_EQ(plan.first_frame, c.first_frame) << c.what;
    EXPECT_EQ(plan.frame_count, c.frame_count) << c.what;
  }
  // Without scenes there is no frame at all, whereas a range over existing frames keeps at least
  // one.
  EXPECT_EQ(PlanAnimation({}, {}).frame_count, 0);
}

TEST(AnimationPlan, MovesTheCameraFromSceneToScene) {
  const world::SketchUpScenes scenes{.scenes = {MakeScene(0, 1, 0), MakeScene(10, 1, 1)}};
  // Eleven frames a second give a rest in frames 0 to 10, a move in 11 to 21 and a rest in 22 to
  // 32. The 11 frames of the move span 10 steps, so frame 16 is 5 steps in, at half the way: x =
  // 5.
  const AnimationPlan plan = PlanAnimation(scenes, {.frames_per_second = 11});

  const auto get_x = [&](int frame) { return GetAnimationView(plan, frame).look_at.position.x; };
  EXPECT_EQ(get_x(10), 0);  // still at the first scene
  EXPECT_EQ(get_x(11), 0);  // the move shows both of its ends
  EXPECT_FLOAT_EQ(get_x(16), 5);
  EXPECT_EQ(get_x(21), 10);
  EXPECT_EQ(get_x(32), 10);
}

TEST(AnimationPlan, MovesTheSunThroughTheDay) {
  world::SketchUpScenes scenes{.scenes = {MakeScene(0, 1, 0), MakeScene(0, 1, 1)}};
  scenes.scenes[0].shadows.info = {.latitude = 50, .day_of_year = 172, .time = 8 * 3600};
  // The 100 whole days on top of 16:00 must not count, as the day is given by day_of_year. With
  // three frames a second the move takes frames 3 to 5, so frame 4 lies midway between 8:00 and
  // 16:00.
  scenes.scenes[1].shadows.info = {.latitude = 50, .day_of_year = 172, .time = 86400 * 100 + 16 * 3600};
  const AnimationPlan plan = PlanAnimation(scenes, {.frames_per_second = 3, .animate_shadows = true});

  world::SketchUpShadowInfo noon = scenes.scenes[0].shadows.info;
  // Noon of day 172, written as the 171 full days before it plus 12 hours.
  noon.time = 171 * 86400 + 12 * 3600;
  const auto sun = GetAnimationView(plan, 4).sun_direction;
  EXPECT_LT(Length(sun - world::CalculateSunDirection(noon)), 1e-3f);
}

// Plays two scenes that neither rest nor move, which still get one frame each: frame 0 at x = 0
// and frame 1 at x = 10. The camera starts at x = 5, which is in neither scene, so a restored view
// can be told from a played one.
class AnimationSystemTest : public testing::Test {
 protected:
  AnimationSystemTest() {
    world_.ctx().emplace<world::SketchUpScenes>(
        world::SketchUpScenes{.scenes = {MakeScene(0, 0, 0), MakeScene(10, 0, 0)}});
    world_.ctx().emplace<world::SketchUpAnimation>(
        world::SketchUpAnimation{.output_directory = "/out", .filename_prefix = "walk"});
    camera_ = world::CreateCameraEntity(world_, {.look_at = kLookAt});
    method_ = world::CreateRenderMethodEntity(world_, {.samples_per_pixel = 100});
  }

  // One frame of the program, with a path tracer that renders at once if it `renders`. Returns what was to be saved.
  std::string RunFrame(bool renders = true) {
    // The system runs first and so sees the picture of the call before. What it changes raises the
    // level, and only then comes a finished picture, 4 of 4 samples, of that new level. If
    // `renders` is false, the older picture stays in the context.
    system_.OnUpdate(world_);
    if (!world_.view<world::Dirty>().empty()) ++level_;
    world_.clear<world::Dirty>();
    world_.ctx().insert_or_assign(world::SubmittedSceneUpdateLevel{level_});
    if (renders) {
      world::ToneMappedResult result;
      result.stats = {.scene_update_level = level_, .samples = 4, .target_samples = 4};
      world_.ctx().insert_or_assign(result);
    }

    const auto* request = world_.ctx().find<world::SavePngResultRequest>();
    if (!request) return "";
    std::string path = request->path.ToString();
    // A request may come without a progress to report to, like the one for "users.png". The
    // outcome is written after the system's update, which therefore learns of it in the next call.
    if (request->progress) *request->progress = save_result_;
    world_.ctx().erase<world::SavePngResultRequest>();
    return path;
  }

  float GetCameraX() { return camera_.Get<world::Camera>().look_at.position.x; }

  static constexpr cgmath::LookAt kLookAt{{5, 5, 5}, {0, 0, 0}, {0, 0, 1}};

  world::World world_;
  AnimationSystem system_;
  world::Entity camera_, method_;
  std::uint32_t level_ = 1;
  // The outcome that every save reports; a test replaces it to let the disk fail.
  world::SaveProgress save_result_{world::SaveProgress::State::kSaved, ""};
};

TEST_F(AnimationSystemTest, SavesEachFrameWithItsOwnCameraAndRestoresTheScene) {
  RunFrame();
  world_.ctx().emplace<world::AnimationSettingsOverrides>(world::AnimationSettingsOverrides{true, 64, 36, true, 7});
  world_.ctx().emplace<world::StartAnimationRequest>();

  // The picture from before the start has all its samples, but another camera.
  EXPECT_EQ(RunFrame(false), "");
  EXPECT_TRUE(world_.ctx().contains<world::AnimationRenderMode>());
  EXPECT_EQ(GetCameraX(), 0);
  EXPECT_EQ(camera_.Get<world::Camera>().resolution, cgmath::Size<int>(64, 36));
  EXPECT_EQ(method_.Get<world::RenderMethodData>().samples_per_pixel, 7);
  // The update still finds only the picture from before the start, whose level is too old, and
  // saves nothing. The picture of frame 0 arrives at the end of this call.
  EXPECT_EQ(RunFrame(), "");
  EXPECT_EQ(RunFrame(), "/out/walk_0000.png");
  // The update that asks for one frame's save already sets the camera of the next, so from here on
  // each call yields a file.
  EXPECT_EQ(GetCameraX(), 10);
  EXPECT_EQ(RunFrame(), "/out/walk_0001.png");
  // The outcome of the last save was written after the update that asked for it, so the end takes
  // one more.
  RunFrame();

  // Compares the whole camera, so the resolution of 64 x 36 must be gone as well as the view.
  EXPECT_EQ(camera_.Get<world::Camera>(), (world::Camera{.look_at = kLookAt}));
  EXPECT_EQ(method_.Get<world::RenderMethodData>().samples_per_pixel, 100);
  EXPECT_FALSE(world_.ctx().contains<world::AnimationRenderMode>());
  // The overrides hold for one animation only and don't leak into the next.
  EXPECT_FALSE(world_.ctx().contains<world::AnimationSettingsOverrides>());
  ASSERT_TRUE(world_.ctx().contains<world::AnimationCompleted>());
  EXPECT_EQ(world_.ctx().get<world::AnimationCompleted>().total_frames, 2);

  world_.ctx().emplace<world::DismissAnimationCompletedRequest>();
  RunFrame();
  EXPECT_FALSE(world_.ctx().contains<world::AnimationCompleted>());
}

TEST_F(AnimationSystemTest, EndsWithOneMessageAtTheFirstFrameThatCannotBeWritten) {
  save_result_ = {world::SaveProgress::State::kFailed, "disk full"};
  world_.ctx().emplace<world::StartAnimationRequest>();
  RunFrame();
  EXPECT_EQ(RunFrame(), "/out/walk_0000.png");
  // Frame 1 has been rendered by now, but must not be saved after the failure. The further calls
  // also show that the message isn't repeated.
  for (int i = 0; i < 3; ++i) EXPECT_EQ(RunFrame(), "");

  EXPECT_FALSE(world_.ctx().contains<world::AnimationRenderMode>());
  EXPECT_FALSE(world_.ctx().contains<world::AnimationCompleted>());
  EXPECT_EQ(camera_.Get<world::Camera>().look_at, kLookAt);
  const auto& told = world_.ctx().get<world::DisplayNotificationRequests>().notifications;
  ASSERT_EQ(told.size(), 1u);
  EXPECT_THAT(told[0].message, testing::HasSubstr("/out/walk_0000.png can't be written (disk full)"));
}

TEST_F(AnimationSystemTest, RendersTheFramesOfTheRange) {
  // Both ends belong to the range, so this is one frame. Its file keeps the number it has in the
  // whole plan, 0001.
  world_.ctx().get<world::SketchUpAnimation>().frame_range = {1, 1};
  world_.ctx().emplace<world::StartAnimationRequest>();
  RunFrame();
  EXPECT_EQ(GetCameraX(), 10);
  EXPECT_EQ(RunFrame(), "/out/walk_0001.png");
  RunFrame();
  EXPECT_TRUE(world_.ctx().contains<world::AnimationCompleted>());
}

TEST_F(AnimationSystemTest, KeepsItsCameraAndSamplesWhateverOthersSetMeanwhile) {
  world_.ctx().emplace<world::AnimationSettingsOverrides>(world::AnimationSettingsOverrides{true, 64, 36, true, 7});
  world_.ctx().emplace<world::StartAnimationRequest>();
  RunFrame();
  const auto expected = camera_.Get<world::Camera>();
  camera_.Get<world::Camera>() = {.perspective_horizontal_fov_deg = 90, .resolution = {1, 1}};
  method_.Get<world::RenderMethodData>().samples_per_pixel = 1;
  // Makes the edit a change of the scene, as another system would. The system has to put back its
  // own camera and samples first and then wait for a picture of them, which costs one call without
  // a save.
  camera_.MarkDirty();

  EXPECT_EQ(RunFrame(), "") << "the finished picture is that of the other camera";
  EXPECT_EQ(camera_.Get<world::Camera>(), expected);
  EXPECT_EQ(method_.Get<world::RenderMethodData>().samples_per_pixel, 7);
  EXPECT_EQ(RunFrame(), "/out/walk_0000.png");
}

TEST_F(AnimationSystemTest, EndsAPause) {
  world_.ctx().emplace<world::StartAnimationRequest>();
  RunFrame();
  // Nothing was paused here: the request comes with the start regardless, and stays in the context
  // because the fixture has nobody to consume it.
  EXPECT_TRUE(world_.ctx().contains<world::ResumeRenderingRequest>());
}

TEST_F(AnimationSystemTest, WaitsWhileAnotherPictureIsToBeSaved) {
  world_.ctx().emplace<world::StartAnimationRequest>();
  RunFrame();
  // The context holds one object of a type, so a second request would overwrite the first. The
  // system leaves the user's in place and asks for its own frame one call later.
  world_.ctx().emplace<world::SavePngResultRequest>().path = "users.png";
  EXPECT_EQ(RunFrame(), "users.png");
  EXPECT_EQ(RunFrame(), "/out/walk_0000.png");
}

TEST_F(AnimationSystemTest, RestoresTheSunWhenItIsStopped) {
  const auto sun = world::CreateLightEntity(world_, "Sun", {}, cgmath::RotationFromZ({0, 1, 1}));
  sun.Emplace<world::SketchUpSun>();
  // The third column is the light's z axis in the world, which RotationFromZ turned to the given
  // direction.
  const auto get_sun = [&] { return Column(sun.Get<world::LightToWorld>().transform.m, 2); };
  const cgmath::Vector3f before = get_sun();
  world_.ctx().get<world::SketchUpAnimation>().animate_shadows = true;
  world_.ctx().get<world::SketchUpScenes>().scenes[0].shadows.sun_direction = {1, 0, 0};

  world_.ctx().emplace<world::StartAnimationRequest>();
  RunFrame();
  EXPECT_LT(Length(get_sun() - cgmath::Vector3f{1, 0, 0}), 1e-5f);

  world_.ctx().emplace<world::StopAnimationRequest>();
  RunFrame();
  EXPECT_LT(Length(get_sun() - before), 1e-5f);
  EXPECT_EQ(camera_.Get<world::Camera>().look_at, kLookAt);
  // A stopped animation restores the same things as a completed one, but isn't reported as
  // completed.
  EXPECT_FALSE(world_.ctx().contains<world::AnimationCompleted>());
}

TEST_F(AnimationSystemTest, LeavesViewAndSunAsTheyAreAtASceneThatStoresNone) {
  const auto sun = world::CreateLightEntity(world_, "Sun", {}, {});
  sun.Emplace<world::SketchUpSun>();
  const auto get_sun = [&] { return Column(sun.Get<world::LightToWorld>().transform.m, 2); };
  world_.ctx().emplace<world::SketchUpShadows>().sun_direction = {0, 1, 0};
  world_.ctx().get<world::SketchUpAnimation>().animate_shadows = true;
  auto& scenes = world_.ctx().get<world::SketchUpScenes>().scenes;
  scenes.push_back(MakeScene(0, 0, 0));
  // Scenes 0 and 2 now have no view, and only scene 1 has a sun. Frame 0 thus keeps the user's
  // camera and takes the sun from SketchUpShadows.
  scenes[0].camera = scenes[2].camera = {};
  scenes[1].shadows.sun_direction = {1, 0, 0};

  world_.ctx().emplace<world::StartAnimationRequest>();
  RunFrame();
  EXPECT_EQ(camera_.Get<world::Camera>().look_at, kLookAt);
  EXPECT_LT(Length(get_sun() - cgmath::Vector3f{0, 1, 0}), 1e-5f);

  RunFrame();
  // Saving frame 1 has already moved the system on to scene 2, which stores nothing, so the view
  // and sun of scene 1 must still stand.
  ASSERT_EQ(RunFrame(), "/out/walk_0001.png");
  EXPECT_EQ(GetCameraX(), 10);
  EXPECT_LT(Length(get_sun() - cgmath::Vector3f{1, 0, 0}), 1e-5f);
}

TEST_F(AnimationSystemTest, StartsNothingWithoutScenes) {
  world_.ctx().get<world::SketchUpScenes>().scenes.clear();
  world_.ctx().emplace<world::StartAnimationRequest>();
  RunFrame();
  EXPECT_FALSE(world_.ctx().contains<world::AnimationRenderMode>());
  // The request is used up even though nothing starts; otherwise it would start an animation as
  // soon as scenes appear.
  EXPECT_FALSE(world_.ctx().contains<world::StartAnimationRequest>());
}

}  // namespace
}  // namespace application
