/*
 * Feeds an EngineStatus with the reports of a render in various orders and checks the state it
 * derives and how waiting on it ends. Reports of frames, ends and failures carry an update level,
 * which decides whether they still concern the current scene. A pause lies on top of the state and
 * hides it until the resume.
 */
#include "EngineStatus.h"

#include <gtest/gtest.h>

#include <thread>

namespace engine {
namespace {

using namespace std::chrono_literals;
using world::RenderState;

class EngineStatusTest : public testing::Test {
 protected:
  void StartRender(std::uint32_t level) {
    status_.PreProcessingStart({level});
    status_.PreProcessingDone({.update_level = level});
    status_.RenderStart({});
  }

  EngineStatus status_;
};

TEST_F(EngineStatusTest, FollowsARender) {
  EXPECT_EQ(status_.GetRenderState(), RenderState::kIdle);
  status_.PreProcessingStart({1});
  EXPECT_EQ(status_.GetRenderState(), RenderState::kPreProcessing);
  status_.RenderStart({});
  EXPECT_EQ(status_.GetRenderState(), RenderState::kRendering);
  status_.RenderDone({1, 16});
  EXPECT_EQ(status_.GetRenderState(), RenderState::kFinished);
  EXPECT_EQ(status_.Get().render_done.samples, 16);
}

TEST_F(EngineStatusTest, IgnoresReportsAboutAReplacedScene) {
  StartRender(2);
  // The current level is 2, so these three reports about level 1 must leave state, samples and
  // error untouched.
  status_.OnFrameDone({.update_level = 1, .samples = 7});
  status_.RenderDone({1, 16});
  status_.OnRenderFailed({1, "too late"});

  EXPECT_EQ(status_.GetRenderState(), RenderState::kRendering);
  EXPECT_EQ(status_.Get().frame.samples, 0);
  EXPECT_EQ(status_.Get().error, "");
}

TEST_F(EngineStatusTest, AShortRenderMayEndBeforeItsStartIsReported) {
  status_.PreProcessingStart({1});
  status_.RenderDone({1, 1});
  // The late start must not turn a finished render back into a running one.
  status_.RenderStart({});
  EXPECT_EQ(status_.GetRenderState(), RenderState::kFinished);
}

TEST_F(EngineStatusTest, APauseHoldsWhateverIsReportedInTheMeantime) {
  status_.PreProcessingStart({1});
  status_.OnPause();
  status_.RenderStart({});
  EXPECT_EQ(status_.GetRenderState(), RenderState::kPaused);
  status_.OnResume();
  EXPECT_EQ(status_.GetRenderState(), RenderState::kRendering);

  // The last sample comes in just as the pause begins.
  status_.OnPause();
  status_.RenderDone({1, 16});
  EXPECT_EQ(status_.GetRenderState(), RenderState::kPaused);
  status_.OnResume();
  EXPECT_EQ(status_.GetRenderState(), RenderState::kFinished);
}

TEST_F(EngineStatusTest, WaitingEndsWithTheRender) {
  EXPECT_EQ(status_.Wait(1ms, {}), RenderCompletion::kTimedOut);

  StartRender(1);
  // Whether this report comes before or during the wait is left open; both must end in kDone.
  std::jthread renderer([&] { status_.RenderDone({1, 16}); });
  EXPECT_EQ(status_.Wait(1min, {}), RenderCompletion::kDone);

  StartRender(2);
  status_.OnRenderFailed({2, "out of memory"});
  EXPECT_EQ(status_.Wait(1min, {}), RenderCompletion::kFailed);
}

TEST_F(EngineStatusTest, AStopEndsTheWaiting) {
  StartRender(1);
  std::stop_source stop;
  std::jthread caller([&] { stop.request_stop(); });
  EXPECT_EQ(status_.Wait(1min, stop.get_token()), RenderCompletion::kStopped);

  status_.RenderDone({1, 16});
  // The stop request stays set, and it takes precedence even over a render that has finished.
  EXPECT_EQ(status_.Wait(1min, stop.get_token()), RenderCompletion::kStopped);
}

}  // namespace
}  // namespace engine
