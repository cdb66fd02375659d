/*
 * Runs the interface in a real window on a virtual X screen and checks its size, scale, pixels,
 * input and end. SetUp opens a window; tests that need other conditions drop the interface and the
 * world and call Open again. DrawFrames adds a known picture and records clicks and the window's
 * size. Calling OnDestroy within a test shows which settings the window leaves behind.
 */
#include <gtest/gtest.h>

#include "ContextValues.h"
#include "TemporaryFolder.h"
#include "config/AppGlobals.h"
#include "config/AppSettings.h"
#include "gui/GuiSystem.h"
#include "style/ImGui.h"
#include "util/Files.h"
#include "world/World.h"
#include "world/app/AppRequests.h"
#include "world/app/UiAutomation.h"

// Its names are short and many, so it comes last.
#include "VirtualScreen.h"

namespace {

class RenderWindow : public testing::Test {
 protected:
  void SetUp() override {
    // Has to come before Open, which creates the application's data folder.
    setenv("HOME", home.GetPath().c_str(), 1);
    if (!screen.IsValid()) GTEST_SKIP() << "There is no Xvfb.";
    Open();
  }

  void Open(int width = 1200, int height = 900) {
    EXPECT_TRUE(util::CreateDirectories(config::AppGlobals::GetAppDataFolder()));
    AddContextValues(world, {.window_width = width, .window_height = height});
    // InterfaceTest passes true here to draw into memory; false gives a real window.
    gui = std::make_unique<gui::GuiSystem>(false);
    gui->OnInit(world);
    DrawFrames(3);  // until the screen has made the window
  }

  // The window shows a button and below it an orange area.
  void DrawFrames(int count) {
    for (int i = 0; i < count; ++i) {
      gui->PreUpdate(world);
      gui->OnUpdate(world);
      // The test's own widgets must lie between OnUpdate and PostUpdate, while the ImGui frame is
      // open.
      ImGui::SetNextWindowPos({0, 0});
      ImGui::Begin("Test", nullptr, ImGuiWindowFlags_NoTitleBar | ImGuiWindowFlags_AlwaysAutoResize);
      if (ImGui::Button("Press", {200, 100})) ++clicks;
      ImGui::End();
      ImGui::GetForegroundDrawList()->AddRectFilled({0, 400}, {1000, 500}, IM_COL32(255, 128, 0, 255));
      window_size = ImGui::GetIO().DisplaySize;
      gui->PostUpdate(world);
    }
  }

  // Members are destroyed in reverse order, so the interface goes before the world, the screen and
  // the folder that it uses.
  TemporaryFolder home;
  VirtualScreen screen;
  world::World world;
  std::unique_ptr<gui::GuiSystem> gui;
  int clicks = 0;
  ImVec2 window_size;
};

TEST_F(RenderWindow, OpensAtTheStoredSizeAndShowsTheInterface) {
  EXPECT_EQ(window_size.x, 1200);
  EXPECT_EQ(window_size.y, 900);
  // The orange area begins at y = 400, so 410 lies inside and 390 above it. 0xFF8000 is its colour
  // 255, 128, 0.
  EXPECT_EQ(screen.GetPixel(500, 410), 0xFF8000);
  EXPECT_NE(screen.GetPixel(500, 390), 0xFF8000);
  EXPECT_FALSE(gui->CloseWindow());
}

TEST_F(RenderWindow, IsAsLargeOnAFineScreen) {
  gui.reset();
  world = {};
  screen.SetContentScale(2);
  Open();
  // The stored 1200 is independent of the scale: it opens as 2400 pixels at scale 2 and is written
  // back as 1200. The font grows from 16 to 32 in the same way.
  EXPECT_EQ(window_size.x, 2400);
  EXPECT_EQ(ImGui::GetFontSize(), 32);

  gui->OnDestroy(world);
  EXPECT_EQ(world.ctx().get<config::AppSettings>().window_width, 1200);
}

TEST_F(RenderWindow, FitsOnASmallerScreenThanItsLast) {
  gui.reset();
  world = {};
  Open(3000, 1000);
  // The screen limits the width to 2600, but this must not replace the stored 3000.
  EXPECT_EQ(window_size.x, 2600);
  EXPECT_EQ(window_size.y, 1000);

  gui->OnDestroy(world);
  EXPECT_EQ(world.ctx().get<config::AppSettings>().window_width, 3000) << "the user never made it smaller";
}

TEST_F(RenderWindow, GetsAClickThatIsFasterThanAFrame) {
  // Press and release both arrive before the next frame is drawn, and must still count as one
  // click on the button.
  screen.Click(100, 60);
  DrawFrames(4);
  EXPECT_EQ(clicks, 1);
}

TEST_F(RenderWindow, FollowsItsSizeAndKeepsIt) {
  screen.Resize(1300, 850);
  DrawFrames(3);
  EXPECT_EQ(window_size.x, 1300);
  EXPECT_EQ(screen.GetPixel(500, 410), 0xFF8000);

  gui->OnDestroy(world);
  // The new size must be in the settings, and a request to save them must be waiting as well.
  const auto& settings = world.ctx().get<config::AppSettings>();
  EXPECT_EQ(settings.window_width, 1300);
  EXPECT_EQ(settings.window_height, 850);
  EXPECT_FALSE(settings.window_maximized);
  EXPECT_TRUE(world.ctx().contains<world::SaveAppSettingsRequest>());
}

TEST_F(RenderWindow, EndsTheRunWhenTheUserClosesIt) {
  screen.Close();
  DrawFrames(1);
  EXPECT_TRUE(gui->CloseWindow());
  EXPECT_EQ(gui->GetExitCode(), 0);
}

TEST_F(RenderWindow, GivesWayToTheUserWhileAScriptPlays) {
  auto request = std::make_shared<world::UiAutomationRequest>();
  // A script that only waits, long enough to be still playing when the user moves the pointer.
  request->steps = {{.type = world::UiInputStepType::kWait, .frames = 100}};
  world.ctx().get<world::UiAutomation>().requests.push_back(request);
  DrawFrames(1);
  EXPECT_TRUE(world.ctx().get<world::UiAutomation>().applying_input);

  screen.MovePointer(300, 300);
  DrawFrames(1);
  EXPECT_EQ(request->error, "Input sequence interrupted by user input.");
}

}  // namespace
