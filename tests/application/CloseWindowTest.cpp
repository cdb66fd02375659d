/*
 * Runs the whole application on a virtual X screen, closes its window and checks that the run ends
 * with exit code 0 and leaves a settings file.
 */
#include <gtest/gtest.h>

#include <chrono>
#include <thread>

#include "HomeFolder.h"
#include "application/AppState.h"
#include "config/AppGlobals.h"

// Its names are short and many, so it comes last.
#include "../gui/VirtualScreen.h"

namespace {

TEST(CloseWindow, EndsTheRunAndKeepsTheSettings) {
  const HomeFolder home;
  VirtualScreen screen;
  if (!screen.IsValid()) GTEST_SKIP() << "There is no Xvfb.";

  application::AppState app({config::HostAppDescriptor::Type::kStandalone, "", ""}, util::Path(), {});
  // RunSync keeps this thread until the window is closed, so the closing has to come from another
  // one.
  std::thread user([&screen] {
    while (!screen.FindWindow()) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    screen.Close();
  });
  app.RunSync();
  user.join();

  EXPECT_EQ(app.GetExitCode(), 0);
  EXPECT_TRUE(config::AppGlobals::GetAppSettingsFilePath().ExistsAsFile());
}

}  // namespace
