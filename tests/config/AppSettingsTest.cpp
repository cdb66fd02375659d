/*
 * Writes settings files below a temporary home folder and checks what loading and saving make of
 * them. Loading fills gaps with defaults, can fall back on an older XML file, and gives no value
 * when the file can't be read. Saving merges the caller's changes into what the file holds by then
 * and returns the merged settings. The paths follow from HOME, so the fixture sets it before it
 * asks for any of them.
 */
#include "config/AppSettings.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "TemporaryFolder.h"
#include "config/AppGlobals.h"
#include "util/Files.h"

namespace {

// The application data folder lies in the folder of the test.
class AppSettingsTest : public testing::Test {
 protected:
  AppSettingsTest() {
    setenv("HOME", home_.GetPath().c_str(), 1);
    // Saving fails in a folder that doesn't exist, so the data folder has to be there first.
    EXPECT_TRUE(util::CreateDirectories(config::AppGlobals::GetAppDataFolder()));
    path_ = config::AppGlobals::GetAppSettingsFilePath();
  }

  std::optional<config::AppSettings> Load(const std::string& json) {
    util::WriteTextToFile(path_, json);
    // True permits the fallback on the older file, which has no effect here because path_ was just
    // written.
    return config::LoadAppSettings(path_, true);
  }

  // Leaves path_ unwritten, so loading has to turn to the older file.
  std::optional<config::AppSettings> LoadLegacy(const std::string& values) {
    util::WriteTextToFile(config::AppGlobals::GetLegacyAppSettingsFilePath(),
                          "<?xml version=\"1.0\"?><PROPERTIES>" + values + "</PROPERTIES>");
    return config::LoadAppSettings(path_, true);
  }

  // Saving against the defaults means that only fields that differ from them count as changed by
  // the caller.
  bool Save(const config::AppSettings& settings) {
    return config::SaveAppSettings(path_, settings, config::AppSettings()).has_value();
  }

  TemporaryFolder home_;
  util::Path path_;
};

}  // namespace

TEST_F(AppSettingsTest, ReadBackAsSaved) {
  config::AppSettings settings;
  settings.enable_anonymous_usage_data = false;
  settings.asset_author_name = "Zoë \"Z\"";
  settings.enabled_gpu_device_ids = {"b", "a"};
  settings.poly_haven.texture_file_format = "jpg";
  // 0.1f isn't exactly one tenth and the comparison is exact, so the text must carry enough digits
  // to give the same float back.
  settings.layout_right_panel_ratio = 0.1f;

  EXPECT_TRUE(Save(settings));
  EXPECT_EQ(config::LoadAppSettings(path_, false), settings);
}

TEST_F(AppSettingsTest, AreWrittenSortedAndIndented) {
  config::AppSettings settings;
  settings.number_of_render_threads = 6;
  settings.enabled_gpu_device_ids = {"b", "a"};

  ASSERT_TRUE(Save(settings));

  // The ids come out sorted although they were given as b, a. The ratios print as
  // 0.30000001192092896 because the float 0.3f is widened to a double.
  EXPECT_EQ(util::ReadFile(path_), R"({
    "AssetAuthorName": "",
    "AssetThumbnailSize": 1000,
    "DesktopScaleFactor": 1.0,
    "EnableAnonymousUsageData": true,
    "EnabledGpuDeviceIds": [
        "a",
        "b"
    ],
    "LayoutBottomPanelRatio": 0.30000001192092896,
    "LayoutRightPanelRatio": 0.30000001192092896,
    "LayoutShowAssetManager": true,
    "LayoutShowSceneEditor": true,
    "NumberOfRenderThreads": 6,
    "PolyHavenHdriFileFormat": "exr",
    "PolyHavenHdriResolution": "2k",
    "PolyHavenTextureFileFormat": "png",
    "PolyHavenTextureResolution": "1k",
    "UseGpuRendering": false,
    "WindowHeight": 800,
    "WindowMaximized": false,
    "WindowWidth": 1400
})");
}

TEST_F(AppSettingsTest, KeepDefaultsForWhatTheFileLacks) {
  config::AppSettings expected;
  // An array is valid JSON without any keys, so it gives defaults instead of counting as
  // unreadable.
  EXPECT_EQ(Load("[]"), expected);

  expected.use_gpu_rendering = true;
  EXPECT_EQ(Load(R"({"UseGpuRendering": true, "Unknown": 1})"), expected);

  // 1e20 is beyond the range of int and is clamped to its largest value, not dropped.
  expected.window_width = std::numeric_limits<int>::max();
  EXPECT_EQ(Load(R"({"UseGpuRendering": true, "WindowWidth": 1e20})"), expected);
}

TEST_F(AppSettingsTest, AreRefusedWhenTheFileCantBeRead) {
  EXPECT_EQ(Load(""), std::nullopt);
  EXPECT_EQ(Load("{"), std::nullopt);
  EXPECT_EQ(config::LoadAppSettings(home_.GetPath(), false), std::nullopt) << "a folder opens, but can't be read";
}

TEST_F(AppSettingsTest, LoseOnlyTheValueThatMakesNoSense) {
  config::AppSettings expected;
  expected.enable_anonymous_usage_data = false;
  expected.asset_author_name = "Ada";
  // The wrong value comes last, and the good ones before it must survive. A width of 1 has the
  // right type but is too small, and one wrong id discards the whole list. The last case repeats
  // the consent key: a consent that makes no sense must not turn into the default, which is true.
  for (const char* wrong :
       {R"("WindowWidth": "wide")", R"("WindowWidth": 1)", R"("WindowHeight": 0)", R"("EnabledGpuDeviceIds": ["a", 1])",
        R"("WindowMaximized": 1)", R"("DesktopScaleFactor": null)", R"("EnableAnonymousUsageData": "off")"}) {
    const std::string json = R"({"EnableAnonymousUsageData": false, "AssetAuthorName": "Ada", )";
    EXPECT_EQ(Load(json + wrong + "}"), expected) << wrong;
  }
}

TEST_F(AppSettingsTest, KeepWhatOthersWroteMeanwhile) {
  const config::AppSettings known = Load(R"({"AssetAuthorName": "Ada", "OfANewerVersion": 1})").value();
  config::AppSettings settings = known;
  settings.window_width = 1234;
  util::WriteTextToFile(path_,
                        R"({"AssetAuthorName": "Bob", "EnableAnonymousUsageData": false, "OfANewerVersion": 2})");

  // Only the width differs from the known settings, so only the width overrides the file. The name
  // Bob, the withdrawn consent and the 2 under the unknown key are taken from the file as it is
  // now.
  const auto saved = config::SaveAppSettings(path_, settings, known);

  settings.asset_author_name = "Bob";
  settings.enable_anonymous_usage_data = false;
  EXPECT_EQ(saved, settings);
  EXPECT_EQ(config::LoadAppSettings(path_, false), settings);
  EXPECT_THAT(util::ReadFile(path_).value(), testing::HasSubstr(R"("OfANewerVersion": 2)"));
}

TEST_F(AppSettingsTest, GiveNoConsentInPlaceOfAFileThatCantBeRead) {
  // The text breaks off inside a value, so the user's choice is lost. The save still succeeds, but
  // it stores false although the settings passed in hold the default true.
  util::WriteTextToFile(path_, R"({"EnableAnonymousUsageData": fal)");
  config::AppSettings settings;
  settings.window_width = 1234;
  ASSERT_TRUE(Save(settings));

  settings.enable_anonymous_usage_data = false;
  EXPECT_EQ(config::LoadAppSettings(path_, false), settings);
}

TEST_F(AppSettingsTest, SurviveAFailedSave) {
  const config::AppSettings settings;
  ASSERT_TRUE(Save(settings));

  config::AppSettings unwritable;
  // The byte 0xff can't occur in UTF-8, so these settings can't become JSON. The file saved before
  // must stay as it was.
  unwritable.asset_author_name = "\xff";

  EXPECT_FALSE(Save(unwritable));
  EXPECT_FALSE(config::SaveAppSettings(home_ / "missing" / "file", settings, settings));
  EXPECT_EQ(config::LoadAppSettings(path_, false), settings);
}

TEST_F(AppSettingsTest, StayReadableWithANumberThatJsonLacks) {
  config::AppSettings settings;
  // JSON has no NaN. Whatever is written in its place must not spoil the file, and the scale reads
  // back as its default.
  settings.desktop_scale_factor = std::nanf("");

  ASSERT_TRUE(Save(settings));
  EXPECT_EQ(config::LoadAppSettings(path_, false), config::AppSettings());
}

TEST_F(AppSettingsTest, ComeFromTheOlderFileUntilThereIsANewOne) {
  // The older file keeps the scale in percent, so 150 becomes 1.5, and the ids in a list whose
  // last comma adds an empty id. Its flags are true as 1; the word true isn't understood, which
  // for the consent means false. The text many is no number, so the 5 before it stands.
  const auto settings = LoadLegacy(R"(
      <VALUE name="DesktopScaleFactor" val="150"/>
      <VALUE name="EnabledGpuDeviceIds" val="a,b,"/>
      <VALUE name="EnableAnonymousUsageData" val="true"/>
      <VALUE name="UseGpuRendering" val="1"/>
      <VALUE name="NumberOfRenderThreads" val="5"/>
      <VALUE name="NumberOfRenderThreads" val="many"/>
      <VALUE name="Other" val="x"/>)");

  config::AppSettings expected;
  expected.desktop_scale_factor = 1.5f;
  expected.enabled_gpu_device_ids = {"", "a", "b"};
  expected.enable_anonymous_usage_data = false;
  expected.use_gpu_rendering = true;
  expected.number_of_render_threads = 5;
  EXPECT_EQ(settings, expected);
  // Importing doesn't create the new file. Once one exists, even an empty object, the older values
  // no longer count.
  EXPECT_EQ(config::LoadAppSettings(path_, false), std::nullopt);
  EXPECT_EQ(Load("{}"), config::AppSettings());
}

TEST(PolyHaven, TextsNameTheEnumerators) {
  using config::PolyHavenHdriResolution;

  EXPECT_EQ(config::StringToPolyHavenHdriResolution("16k", PolyHavenHdriResolution::k1k),
            PolyHavenHdriResolution::k16k);
  // Upper and lower case differ, so 16K is unknown and gives the fallback that was passed.
  EXPECT_EQ(config::StringToPolyHavenHdriResolution("16K", PolyHavenHdriResolution::k2k), PolyHavenHdriResolution::k2k);
  EXPECT_STREQ(config::PolyHavenTextureFileTypeToString(config::PolyHavenTextureFileType::kJpg), "jpg");
  EXPECT_STREQ(config::PolyHavenTextureFileTypeToString(config::PolyHavenTextureFileType{3}), "");
}
