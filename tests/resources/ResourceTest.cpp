/*
 * Loads embedded fonts, a manifest and images by their path, so that a missing or damaged resource
 * shows up here and not in the running interface.
 */
#include "resources/Resource.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace resources {
namespace {

TEST(Resource, HasTheFilesThatTheInterfaceNames) {
  for (const char* font : {"Roboto-Medium", "Roboto-Bold", "Lucide"}) {
    const auto bytes = LoadRawBytesFromResource("resources/fonts/" + std::string(font) + ".ttf");
    // Ends the test if the font is missing, as the next check reads four bytes without looking at
    // the size.
    ASSERT_GT(bytes.size(), 10000u) << font;
    // These four bytes are the version 1.0 with which a TrueType file begins.
    EXPECT_THAT(std::vector(bytes.begin(), bytes.begin() + 4), testing::ElementsAre(0, 1, 0, 0)) << font;
  }
  // A leading slash and a doubled one must lead to the same file as the plain path.
  EXPECT_THAT(LoadStringFromResource("/resources//ies/manifest.json"), testing::StartsWith("{"));
}

TEST(Resource, DecodesImagesOfTheStatedSizes) {
  struct Case {
    const char* name;
    int width, height;
  };
  // The sizes are those of the stored files, so replacing an image by one of another size means
  // changing its entry.
  for (const Case& image : {
           Case{"splash", 800, 600},
           Case{"cursors/picker", 16, 16},
           Case{"icons/favorite_filled", 192, 192},
           Case{"icons/sketchup_icon_32x32", 32, 32},
           Case{"icons/lumentide_icon_large", 64, 64},
           Case{"icons/about", 128, 128},
           Case{"icons/navigation/post_processing", 192, 192},
           Case{"icons/toolbar/denoise_icon_dark", 192, 192},
       }) {
    const auto loaded = LoadByteImageFromResource("resources/" + std::string(image.name) + ".png");
    EXPECT_EQ(loaded.error, "") << image.name;
    EXPECT_EQ(loaded.size, (cgmath::Size<int>{image.width, image.height})) << image.name;
    // The decoded format has to be the same for every image listed, whatever its file stores.
    EXPECT_EQ(loaded.format.ToString(), "RGBA-Byte") << image.name;
  }
}

}  // namespace
}  // namespace resources
