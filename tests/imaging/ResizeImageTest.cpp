/*
 * Shrinks a small picture with a box filter and checks its bytes, then tries sizes and sources for
 * which either a picture or null is expected.
 */
#include "imaging/ResizeImage.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace imaging {
namespace {

TEST(ResizeImage, AveragesPixelsWithTheBoxFilter) {
  // Four columns: black, black, white, white.
  auto pixels = std::make_shared<std::vector<std::uint8_t>>();
  for (int row = 0; row < 4; ++row) {
    for (const std::uint8_t value : {0, 0, 255, 255}) pixels->insert(pixels->end(), {value, value, value, 255});
  }
  const auto source = std::make_shared<const Image<unsigned char>>(pixels, cgmath::Size<int>{4, 4}, 16,
                                                                   PixelFormat::Channels::kRGBA, "sRGB");

  const auto half = ResizeImage(source, {2, 2}, {.num_threads = 1, .filter_name = "box", .filter_width = 1});

  ASSERT_TRUE(half);
  // Two pixels of 4 bytes make the new stride. Each of them averages a block of 2 by 2 equal
  // pixels, so black and white stay unmixed. The colour space of the source isn't passed on.
  EXPECT_EQ(half->GetStride(), 8u);
  EXPECT_FALSE(half->GetColorSpace());
  EXPECT_THAT(*half->GetPixels(), testing::ElementsAre(0, 0, 0, 255, 255, 255, 255, 255,  //
                                                       0, 0, 0, 255, 255, 255, 255, 255));
  EXPECT_TRUE(ResizeImage(source, {7, 5}, {}));
  EXPECT_FALSE(ResizeImage(source, {0, 10}, {}));
  EXPECT_FALSE(ResizeImage<float>(nullptr, {2, 2}, {}));
}

}  // namespace
}  // namespace imaging
