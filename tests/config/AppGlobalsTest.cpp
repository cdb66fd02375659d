/*
 * Checks the version, paths and machine texts of AppGlobals, and the service settings that are
 * read from environment variables. The tests change HOME and the service variables in their own
 * process and don't put them back, so tests that run later in it see the new values.
 */
#include "config/AppGlobals.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "config/ServiceSettings.h"

using config::AppGlobals;

TEST(AppGlobals, NameTheVersion) {
  EXPECT_EQ(AppGlobals::GetVersionNumber(), util::VersionNumber(9100));
  EXPECT_EQ(AppGlobals::GetVersionString(), "0.9.100");
}

TEST(AppGlobals, KeepAllFilesInTheUsersFolder) {
  setenv("HOME", "/home/somebody", 1);
  const util::Path folder = "/home/somebody/Library/Application Support/Lumentide";

  EXPECT_EQ(AppGlobals::GetLogFilePath(), folder / "RAZE_Lumentide.log");
  EXPECT_EQ(AppGlobals::GetSketchUpAssetDir(), folder / "AssetCache" / "SketchUp");
}

TEST(AppGlobals, DescribeTheMachine) {
  EXPECT_THAT(AppGlobals::GetSystemInfo(), testing::MatchesRegex(".+ \\([1-9][0-9]* cores\\), [0-9]+ GB ram"));
  EXPECT_THAT(AppGlobals::GetOsInfo(), testing::MatchesRegex(".+ \\((64|32)-bit\\)"));
}

TEST(ServiceSettings, ComeFromTheEnvironment) {
  unsetenv("LUMENTIDE_SERVICE_KEY");
  setenv("LUMENTIDE_SERVICE_URL", "https://service.example/", 1);

  const auto settings = config::GetServiceSettings();

  EXPECT_EQ(settings.key, "");
  // The slash at the end of the variable is dropped on reading.
  EXPECT_EQ(settings.url, "https://service.example");
}
