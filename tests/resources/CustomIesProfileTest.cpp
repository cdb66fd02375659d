/*
 * Checks how the text of an IES file is validated, loaded and put on a spot light. The texts are
 * made from the default built-in profile by swapping its tilt line, so that only the part under
 * test differs from a valid file. The byte tests for IsUtf8 belong here because profile text in an
 * older encoding is converted on loading.
 */
#include "resources/CustomIesProfile.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "TemporaryFolder.h"
#include "Utf8.h"
#include "resources/IesProfileCatalog.h"

namespace resources {
namespace {

// A complete file whose line with the tilt is the given one.
std::string FileWithTilt(const std::string& line) {
  // A copy, so the catalogue's own text stays as it is.
  std::string text = GetDefaultBuiltinIesProfile().profile.content;
  const std::string none = "TILT=NONE";
  // Relies on the profile containing TILT=NONE; without it find returns npos and replace throws.
  return text.replace(text.find(none), none.size(), line);
}

class CustomIesProfileTest : public testing::Test {
 protected:
  std::filesystem::path Write(const std::string& content) { return folder_.Write("Downlight.ies", content); }

  TemporaryFolder folder_;
  const std::filesystem::path path_ = folder_ / "Downlight.ies";
};

TEST_F(CustomIesProfileTest, TellsWhatIsWrongWithAText) {
  struct Case {
    std::string content;
    IesProfileError error;
  };
  // The limit is 10 MiB, and one byte more is too large. Blanks and a carriage return around the
  // tilt are accepted, and an empty tilt counts as an external one. The last two texts pass the
  // tilt check and fail only in the parser.
  for (const Case& text : {
           Case{"", IesProfileError::kEmpty},
           Case{std::string(10 * 1024 * 1024 + 1, ' '), IesProfileError::kTooLarge},
           Case{FileWithTilt("TILT=lamp.tlt"), IesProfileError::kExternalTilt},
           Case{FileWithTilt("TILT="), IesProfileError::kExternalTilt},
           Case{FileWithTilt("TILT=NONE\r"), IesProfileError::kNone},
           Case{FileWithTilt(" TILT= NONE "), IesProfileError::kNone},
           Case{"TILT=NONE\n1 2 3", IesProfileError::kParseFailed},
           Case{"tilt=none\n", IesProfileError::kParseFailed},
       }) {
    // Prints just the start of the text, since one case is over 10 MiB long.
    EXPECT_EQ(ValidateIesProfileContent(text.content).code, text.error) << text.content.substr(0, 200);
  }
}

TEST_F(CustomIesProfileTest, LightsASpotWithAFile) {
  const std::string content = FileWithTilt("TILT=NONE");
  world::SpotLight light;

  // Nothing has been written at this path yet. A failed attempt must leave the light exactly as it
  // was.
  EXPECT_EQ(TryApplyCustomIesProfile(light, path_).message, "The IES file could not be read.");
  EXPECT_EQ(light, world::SpotLight());

  EXPECT_EQ(TryApplyCustomIesProfile(light, Write(content)).code, IesProfileError::kNone);
  EXPECT_EQ(light.distribution, world::SpotLightDistribution::kIES);
  ASSERT_TRUE(light.ies_profile);
  EXPECT_EQ(light.ies_profile->display_name, path_.filename());
  EXPECT_EQ(light.ies_profile->content, content);
  // A profile from a file carries no catalogue id, which tells it from a built-in one.
  EXPECT_FALSE(light.ies_profile->builtin_id);
}

// The scene document takes UTF-8 only, and a profile in it must not keep the scene from being saved.
TEST_F(CustomIesProfileTest, TurnsOldTextIntoUtf8) {
  // The byte f6 is an o with two dots in Latin-1 but not valid UTF-8; after loading it must be the
  // pair c3 b6.
  const auto loaded = LoadCustomIesProfile(Write(FileWithTilt("[MANUFAC] K\xf6ln\nTILT=NONE")));
  ASSERT_TRUE(loaded.profile);
  EXPECT_NE(loaded.profile->content.find("K\xc3\xb6ln"), std::string::npos);
}

TEST(Utf8, TellsItFromOtherBytes) {
  // Covers the empty text and characters of one, two, three and four bytes.
  for (const char* text : {"", "plain", "K\xc3\xb6ln", "\xe2\x82\xac", "\xf0\x9f\x8c\x8a"})
    EXPECT_TRUE(IsUtf8(text)) << text;
  // In turn: a Latin-1 byte, a sequence cut short, a slash in more bytes than it needs, a
  // surrogate, a value above U+10FFFF and a continuation byte without a start.
  for (const char* text : {"K\xf6ln", "\xc3", "\xc0\xaf", "\xed\xa0\x80", "\xf4\x90\x80\x80", "\x80"}) {
    EXPECT_FALSE(IsUtf8(text)) << text;
  }
}

}  // namespace
}  // namespace resources
