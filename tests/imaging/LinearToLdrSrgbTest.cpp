/*
 * Checks that linear float pictures come out as 8-bit sRGB, with alpha merely scaled, by comparing
 * the whole pixel buffers of one-row images.
 */
#include "imaging/LinearToLdrSrgb.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>
#include <limits>

namespace imaging {
namespace {

std::shared_ptr<const Image<float>> MakeRow(PixelFormat::Channels channels, const std::vector<float>& values) {
  auto pixels = std::make_shared<std::vector<std::uint8_t>>(values.size() * sizeof(float));
  std::memcpy(pixels->data(), values.data(), pixels->size());
  const auto pixel_size = PixelFormat(channels, PixelFormat::ChannelDepth::kFloat).GetPixelSizeInBytes();
  // The width follows from the bytes: nine RGB floats are 36 bytes, which at 12 bytes per pixel
  // make 3 pixels.
  const cgmath::Size<int> size{static_cast<int>(pixels->size() / pixel_size), 1};
  return std::make_shared<const Image<float>>(pixels, size, pixels->size(), channels);
}

TEST(LinearToLdrSrgb, EncodesColoursAndLeavesAlphaLinear) {
  const float nan = std::numeric_limits<float>::quiet_NaN();
  const auto rgb = LinearToLdrSrgb(MakeRow(PixelFormat::Channels::kRGB, {0, 1, .5f, .0031f, -.5f, 2, nan, 0, 0}));
  const auto rgba = LinearToLdrSrgb(MakeRow(PixelFormat::Channels::kRGBA, {.5f, .5f, .5f, .5f}));

  // .5 encodes to 187.52 and rounds to 188. .0031 lies on the linear part of the curve, 255 *
  // 12.92 * .0031 = 10.2, and NaN counts as 0.
  EXPECT_THAT(*rgb->GetPixels(), testing::ElementsAre(0, 255, 188, 10, 0, 255, 0, 0, 0));
  EXPECT_THAT(*rgba->GetPixels(), testing::ElementsAre(188, 188, 188, 128));
  EXPECT_FALSE(LinearToLdrSrgb(MakeRow(PixelFormat::Channels::kYA, {0, 0})));
  EXPECT_FALSE(LinearToLdrSrgb(nullptr));
}

}  // namespace
}  // namespace imaging
