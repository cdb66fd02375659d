/*
 * Takes AppLoop, and AppState around it, through whole runs with a hidden window or none. A run
 * owns a world and its systems, which GetRun() hands out, while the loop outlives it and keeps the
 * exit code and the scene document. Tests act from within a frame through a scripted system,
 * because starting or ending there may only take effect once the frame is over.
 */
#include "AppLoop.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <functional>
#include <stdexcept>

#include "HomeFolder.h"
#include "LogLines.h"
#include "apisketchup/SketchUpSystem.h"
#include "application/AppState.h"
#include "style/ImGui.h"
#include "world/app/Animation.h"
#include "world/app/AppRequests.h"
#include "world/sketchup/SketchUpModel.h"
#include "world/sketchup/SketchUpScenes.h"

namespace application {
namespace {

using testing::HasSubstr;
using Host = config::HostAppDescriptor;

const Host kSketchUp(Host::Type::kSketchUp, "SketchUp", "26");
const Host kStandalone(Host::Type::kStandalone, "Lumentide", "");

// Does in each frame what a test wants.
class ScriptedSystem final : public ISystem {
 public:
  explicit ScriptedSystem(std::function<void()> script) : script_(std::move(script)) {}
  void OnInit(world::World&) override {}
  void OnUpdate(world::World&) override { script_(); }
  void OnDestroy(world::World&) override {}

 private:
  std::function<void()> script_;
};

class RunTest : public testing::Test {
 protected:
  static std::shared_ptr<AppLoop> MakeLoop(const CommandLineOptions& options = {.hidden_window = true}) {
    return std::make_shared<AppLoop>(kSketchUp, util::Path(), options);
  }

  // The loop must have been started, or there is no run to add to. Id 100 lies above those of the
  // program's own systems, and OnInit follows so that the runner takes in the newcomer.
  static void AddScript(AppLoop& loop, std::function<void()> script) {
    world::SystemsRunner& runner = loop.GetRun()->systems.GetRunner();
    runner.AddSystem(100, std::make_unique<ScriptedSystem>(std::move(script)), {});
    runner.OnInit(loop.GetRun()->world);
  }

  HomeFolder home_;
  // Doesn't keep the host's system alive, so expired() tells whether a run still holds it.
  std::weak_ptr<su::SketchUpSystem> host_slot_;
};

TEST_F(RunTest, RegistersTheSystemsThatFitTheRun) {
  const auto get_order = [](const Host& host, const CommandLineOptions& options) {
    return AppWorld(host, util::Path(), options).systems.GetRunner().TopologicalSort();
  };
  // The order is simply ascending, with 13 and 22 absent. System 9 is there only with SketchUp as
  // the host, and is taken out below for the standalone program.
  std::vector<world::SystemId> expected{0,  1,  2,  3,  4,  5,  6,  7,  8,  9,  10, 11, 12,
                                        14, 15, 16, 17, 18, 19, 20, 21, 23, 24, 25, 26, 27};
  EXPECT_EQ(get_order(kSketchUp, {.hidden_window = true}), expected);
  EXPECT_EQ(get_order(kSketchUp, {.offscreen_size = cgmath::Size<int>{640, 480}}), expected);
  std::erase(expected, 9);
  EXPECT_EQ(get_order(kStandalone, {.hidden_window = true}), expected);
}

TEST_F(RunTest, EndsAfterTheFrameInWhichItIsAskedTo) {
  const auto loop = MakeLoop();
  loop->Start(host_slot_);
  EXPECT_FALSE(host_slot_.expired());

  int frames = 0;
  AddScript(*loop, [&] {
    ++frames;
    // A frame within a frame is refused and doesn't call the script again, so `frames` ends at 1.
    // End() only leaves a note: the run has to outlive the systems that are still being updated,
    // and goes when the outer RunFrame returns.
    EXPECT_FALSE(loop->RunFrame());  // as a host does that waits for something
    loop->End();
    EXPECT_TRUE(loop->GetRun());
  });
  EXPECT_TRUE(loop->RunFrame());
  EXPECT_EQ(frames, 1);
  EXPECT_FALSE(loop->GetRun());
  EXPECT_FALSE(loop->is_running);
  EXPECT_TRUE(host_slot_.expired());
  EXPECT_FALSE(loop->RunFrame());
}

TEST_F(RunTest, StartsAnewAfterTheFrameInWhichItIsAskedTo) {
  const auto loop = MakeLoop();
  loop->Start(host_slot_);
  // The script belongs to the old run and goes with it, so the new run isn't restarted again.
  // Between the two there is a moment without a run, which the next RunFrame ends.
  AddScript(*loop, [&] { loop->Start(host_slot_); });
  loop->RunFrame();
  EXPECT_FALSE(loop->GetRun());
  EXPECT_TRUE(loop->RunFrame());
  EXPECT_TRUE(loop->GetRun());
  EXPECT_TRUE(loop->is_running);
  EXPECT_FALSE(host_slot_.expired());
  loop->End();
}

TEST_F(RunTest, GoesOnAfterAFrameThatFailed) {
  const auto loop = MakeLoop({.offscreen_size = cgmath::Size<int>{640, 480}});
  loop->Start(host_slot_);
  int frames = 0;
  AddScript(*loop, [&] {
    ImGui::Begin("Panel");
    ImGui::BeginChild("Part of it");
    // Leaves a window and a child window open in ImGui. The second frame can only succeed if the
    // loop closes them after the exception.
    if (++frames == 1) throw std::runtime_error("no luck");
    ImGui::EndChild();
    ImGui::End();
  });
  {
    LogLines log;
    EXPECT_TRUE(loop->RunFrame());
    EXPECT_THAT(log.Take(), HasSubstr("A frame failed: no luck"));
  }
  EXPECT_TRUE(loop->RunFrame());
  EXPECT_EQ(frames, 2);
  loop->End();
}

TEST_F(RunTest, CompletesTheFrameThatAsksForTheEnd) {
  const auto loop = MakeLoop();
  loop->Start(host_slot_);
  loop->GetRun()->world.ctx().emplace<world::ExitAppRequest>(3);
  // The request lets this frame finish and keeps the run; the next call ends it.
  loop->RunFrame();
  EXPECT_TRUE(loop->GetRun());
  loop->RunFrame();
  EXPECT_FALSE(loop->GetRun());
  EXPECT_EQ(loop->exit_code, 3);
}

TEST_F(RunTest, KeepsTheSceneAsTheUserLeftIt) {
  const auto loop = MakeLoop();
  loop->Start(host_slot_);
  loop->End();
  EXPECT_FALSE(loop->scene_document) << "there was no model";

  loop->Start(host_slot_);
  world::World& world = loop->GetRun()->world;
  world.ctx().emplace<world::SketchUpModel>();
  world.ctx().emplace<world::SketchUpAnimation>();
  world.ctx().emplace<world::SketchUpScenes>().scenes = {{.include_in_animation = true}};
  // The animation replaces the user's 1234 x 567 and 89 samples by 64 x 36 and 7. Ending in the
  // middle of it must store the user's values, not these.
  world.ctx().emplace<world::AnimationSettingsOverrides>(world::AnimationSettingsOverrides{true, 64, 36, true, 7});
  world::CreateCameraEntity(world, {.resolution = {1234, 567}});
  world::CreateRenderMethodEntity(world, {.samples_per_pixel = 89});
  world.ctx().emplace<world::StartAnimationRequest>();
  loop->RunFrame();
  // Proves that the animation has taken over the camera; without that the check below would show
  // nothing.
  ASSERT_EQ(world.get<world::Camera>(world.view<world::Camera>().front()).resolution.width, 64);
  loop->End();
  EXPECT_THAT(loop->scene_document.value_or(""), AllOf(HasSubstr(": 1234"), HasSubstr(": 89")));
}

TEST_F(RunTest, LeavesNoThreadsBehind) {
  const auto count_threads = [] {
    // On Linux this folder has one entry for each thread of the process.
    const std::filesystem::directory_iterator threads("/proc/self/task");
    return std::distance(begin(threads), end(threads));
  };
  // Libraries keep workers of their own, and start them when they first need them, in whichever run that is. A thread
  // that is left behind comes with every run.
  std::vector<std::ptrdiff_t> threads;
  for (int i = 0; i < 5; ++i) {
    AppState app(kStandalone, util::Path(), {.offscreen_size = cgmath::Size<int>{640, 480}});
    app.RunLoop(false);
    EXPECT_TRUE(app.IsRenderWindowVisible());
    app.RequestStop();
    app.RunLoop(false);
    threads.push_back(count_threads());
  }
  // Looks for two neighbouring runs between which the count didn't grow. Counts such as 5, 7, 7,
  // 7, 7 pass, while 5, 6, 7, 8, 9 hold no such pair and fail.
  EXPECT_NE(std::ranges::adjacent_find(threads, std::greater_equal()), threads.end())
      << testing::PrintToString(threads);
}

}  // namespace
}  // namespace application
