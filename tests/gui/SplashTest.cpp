/*
 * Tests when the splash screen replaces the main window and when it ends. Show and Hide only leave
 * requests in the world's context, and the next drawn frame acts on them. IsShown draws that frame
 * itself, so each call moves time on by one frame.
 */
#include "FrameStats.h"
#include "InterfaceTest.h"
#include "world/app/AgentActivity.h"
#include "world/app/AppRequests.h"

namespace {

class Splash : public InterfaceTest {
 protected:
  Splash() { DrawFrame(); }

  // Draws a frame and tells whether the splash took the place of the main window.
  bool IsShown() {
    const auto& stats = world.ctx().get<gui::FrameStats>();
    const auto before = stats.frame_count;
    DrawFrame();
    // The main window counts its frames here; a frame of the splash leaves the count as it was.
    return stats.frame_count == before;
  }
  void Show(int seconds) { world.ctx().emplace<world::ShowSplashScreen>(seconds); }
  void Hide() { world.ctx().emplace<world::HideSplashScreen>(); }
};

TEST_F(Splash, EndsWhenTheModelIsLoaded) {
  Show(0);
  EXPECT_TRUE(IsShown());
  EXPECT_TRUE(IsShown());
  Hide();
  EXPECT_FALSE(IsShown());
}

TEST_F(Splash, StaysLongEnoughToBeRead) {
  // 1000 seconds outlast the test, so Hide alone must not end the splash.
  Show(1000);
  Hide();
  EXPECT_TRUE(IsShown());
  EXPECT_TRUE(IsShown());
}

TEST_F(Splash, EndsAfterALoadThatIsOverAtOnce) {
  Show(0);
  // Both requests wait for the same frame, and the splash still gets that one frame.
  Hide();
  EXPECT_TRUE(IsShown());
  EXPECT_FALSE(IsShown());
}

TEST_F(Splash, OfASecondModelIsNotEndedByTheFirst) {
  Show(0);
  IsShown();
  Hide();
  // This frame uses up the first model's Hide, which must not linger and end the next splash.
  IsShown();
  Show(0);
  EXPECT_TRUE(IsShown());
  EXPECT_TRUE(IsShown());
}

TEST_F(Splash, LetsTheUserStopAgents) {
  world.ctx().emplace<world::AgentActivity>().sessions = {{"1", "claude-code"}};
  Show(1000);
  user.Choose({"##OpenAgentPopup", "Stop Agent Access"});
  EXPECT_TRUE(world.ctx().contains<world::StopAgentAccessRequest>());
}

}  // namespace
