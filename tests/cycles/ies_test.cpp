/*
 * Builds small photometric files as text, loads them and compares the light in chosen directions
 * with the listed candela times one scale. Loading has to come first and reports by its result
 * whether the text is usable; evaluating then takes a direction in which -z is the vertical angle
 * 0. The cases cover what is accepted or refused, interpolation between listed angles, and
 * completion of a quarter turn by symmetry.
 */
#include "util/ies.h"

#include <gtest/gtest.h>

#include <cmath>
#include <string>

namespace {

// Two vertical angles (0 and 90 degrees) for each horizontal one.
std::string MakeIes(const std::string& horizontal, int count, const std::string& candela,
                    const std::string& tilt = "TILT=NONE\n") {
  // The multiplier 2 and the ballast factor 0.5 give 1. Line ends are mixed on purpose of
  // coverage: the reader must take both kinds.
  return "IESNA:LM-63-2002\r\n[TEST] a lamp\r\n" + tilt + "1 1000 2 2 " + std::to_string(count) +
         " 1 1 0 0 0\n0.5 1 50\n0 90\n" + horizontal + "\n" + candela + "\n";
}

constexpr float kScale = 0.0706651f;  // of the listed candela; multiplier and ballast factor cancel out here

TEST(Ies, ReadsEveryFormThatLuminairesComeIn) {
  const struct {
    const char* description;
    std::string text;
    bool is_usable;
  } cases[] = {
      {"one horizontal angle", MakeIes("0", 1, "100 10"), true},
      {"a tilt table", MakeIes("0", 1, "100 10", "TILT=INCLUDE\n1\n2\n0 90\n1 0.9\n"), true},
      {"spaces around the tilt", MakeIes("0", 1, "100 10", "  TILT= NONE \r\n"), true},
      {"commas between numbers", MakeIes("0", 1, "100,10"), true},
      {"nothing", "", false},
      {"no tilt line", MakeIes("0", 1, "100 10", ""), false},
      {"an external tilt file", MakeIes("0", 1, "100 10", "TILT=lamp.tlt\n"), false},
      {"a value missing", MakeIes("0", 1, "100"), false},
      {"angles in no order", MakeIes("90 0", 2, "1 2 3 4"), false},
      {"a count that no memory holds", "TILT=NONE\n1 1 1 1e30 1e30 1 1 0 0 0 1 1 1\n", false},
      {"not a number", MakeIes("0", 1, "nan 10"), false},
  };
  // Unusable text has to end in false, without an exception, even where the counts ask for 1e30
  // angles.
  for (const auto& [description, text, is_usable] : cases) {
    ccl::IESFile file;
    EXPECT_EQ(file.load(text), is_usable) << description;
  }
}

TEST(Ies, ShinesAsListedAroundTheAxis) {
  // Full turn: 0, 90, 180 and 270 degrees are -y, -x, +y and +x.
  ccl::IESFile file;
  // Pairs for each horizontal angle, at 0 and 90 degrees vertically. The first value is always
  // 100, as all of them meet on the axis.
  ASSERT_TRUE(file.load(MakeIes("0 90 180 270 360", 5, "100 1  100 2  100 3  100 4  100 1")));

  EXPECT_NEAR(file.evaluate({0, 0, -1}), 100 * kScale, 1e-3f);
  EXPECT_NEAR(file.evaluate({0, -1, 0}), 1 * kScale, 1e-4f);
  EXPECT_NEAR(file.evaluate({-1, 0, 0}), 2 * kScale, 1e-4f);
  EXPECT_NEAR(file.evaluate({0, 1, 0}), 3 * kScale, 1e-4f);
  EXPECT_NEAR(file.evaluate({1, 0, 0}), 4 * kScale, 1e-4f);
  // Half way, on a smooth curve that is level at the axis.
  EXPECT_NEAR(file.evaluate({0, -std::sqrt(0.5f), -std::sqrt(0.5f)}), (9 * (100 + 1) - (1 + 1)) / 16.0f * kScale,
              1e-3f);
  EXPECT_EQ(file.evaluate({0, 0, 1}), 0) << "above the listed angles";
}

// With angles up to 90 the other quarters are mirror images: +y at 180 degrees takes the value of
// 0, and +x at 270 that of 90.
TEST(Ies, MirrorsSymmetricLuminaires) {
  ccl::IESFile file;
  ASSERT_TRUE(file.load(MakeIes("0 90", 2, "100 1  100 2")));

  EXPECT_NEAR(file.evaluate({0, 1, 0}), 1 * kScale, 1e-4f);
  EXPECT_NEAR(file.evaluate({1, 0, 0}), 2 * kScale, 1e-4f);
}

}  // namespace
