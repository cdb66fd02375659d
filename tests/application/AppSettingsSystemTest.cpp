/*
 * Follows the user's settings between the world's context, where the program changes them, and the
 * file in the home folder. OnInit loads them into the context, and a SaveAppSettingsRequest there
 * makes the next OnUpdate, or OnDestroy, write them. Each test has a home folder of its own, and
 * several systems on it stand for later runs or for windows open at the same time.
 */
#include "AppSettingsSystem.h"

#include <gmock/gmock.h>

#include "HomeFolder.h"
#include "LogLines.h"
#include "config/AppGlobals.h"
#include "config/AppSettings.h"
#include "util/Files.h"
#include "world/World.h"
#include "world/app/AppRequests.h"

namespace application {
namespace {

TEST(AppSettingsSystem, KeepsTheSettingsOfTheUserFromRunToRun) {
  const HomeFolder home;
  EXPECT_TRUE(util::CreateDirectories(config::AppGlobals::GetAppDataFolder()));
  LogLines log;
  {
    world::World world;
    AppSettingsSystem system;
    system.OnInit(world);
    EXPECT_EQ(system.GetAppSettings(), config::AppSettings());
    EXPECT_EQ(log.Take(), "") << "the first start is no failure";

    world.ctx().get<config::AppSettings>().window_width = 1234;
    system.OnUpdate(world);
    // A changed setting alone writes nothing; it takes the request.
    EXPECT_FALSE(config::AppGlobals::GetAppSettingsFilePath().Exists());
    world.ctx().emplace<world::SaveAppSettingsRequest>();
    system.OnUpdate(world);
    EXPECT_FALSE(world.ctx().contains<world::SaveAppSettingsRequest>());

    // Stores 567 and then the default again. The default has to replace the 567 in the file, or
    // the next run would bring the old value back.
    for (const int height : {567, config::AppSettings().window_height}) {
      world.ctx().get<config::AppSettings>().window_height = height;
      world.ctx().emplace<world::SaveAppSettingsRequest>();
      system.OnUpdate(world);
    }
  }

  world::World world;
  AppSettingsSystem system;
  system.OnInit(world);
  EXPECT_EQ(system.GetAppSettings().window_width, 1234);
  EXPECT_EQ(system.GetAppSettings().window_height, config::AppSettings().window_height) << "it was put back";
}

TEST(AppSettingsSystem, LeavesARefusalToSendDataToEveryWindow) {
  const HomeFolder home;
  EXPECT_TRUE(util::CreateDirectories(config::AppGlobals::GetAppDataFolder()));
  const auto path = config::AppGlobals::GetAppSettingsFilePath();
  world::World world, other_world;
  AppSettingsSystem system, other_system;
  system.OnInit(world);
  other_system.OnInit(other_world);

  // Both windows loaded their settings before this refusal, so the first still holds the older
  // consent when it saves. Its save must keep the refusal on disk and yet bring in its own window
  // width.
  other_world.ctx().get<config::AppSettings>().enable_anonymous_usage_data = false;
  other_world.ctx().emplace<world::SaveAppSettingsRequest>();
  other_system.OnUpdate(other_world);
  world.ctx().get<config::AppSettings>().window_width = 1234;
  world.ctx().emplace<world::SaveAppSettingsRequest>();
  // No update follows the request, so OnDestroy has to carry out the save.
  system.OnDestroy(world);

  const auto stored = config::LoadAppSettings(path, false);
  ASSERT_TRUE(stored);
  EXPECT_FALSE(stored->enable_anonymous_usage_data);
  EXPECT_EQ(stored->window_width, 1234);

  // An incomplete JSON text can't be read. Unlike a missing file, which gives the defaults, it
  // must count as a refusal.
  util::WriteTextToFile(path, "{");
  world::World later_world;
  AppSettingsSystem later_system;
  later_system.OnInit(later_world);
  EXPECT_FALSE(later_system.GetAppSettings().enable_anonymous_usage_data) << "nobody knows what was chosen";
}

TEST(AppSettingsSystem, TellsWhenTheSettingsCantBeSaved) {
  // No folder can be created under /proc, so every save fails.
  const HomeFolder home("/proc/none");
  LogLines log;
  world::World world;
  AppSettingsSystem system;
  system.OnInit(world);
  world.ctx().emplace<world::SaveAppSettingsRequest>();
  system.OnUpdate(world);
  EXPECT_THAT(log.Take(), testing::HasSubstr("Failed to save app settings to '/proc/none/"));
  // A failed save uses up its request too; otherwise each frame would try and log again.
  EXPECT_FALSE(world.ctx().contains<world::SaveAppSettingsRequest>());
}

}  // namespace
}  // namespace application
