/*
 * Feeds tiny half-float pictures to ToneMapper and compares the 8-bit sRGB bytes it returns. Both
 * Map functions build an image, apply a mapper with the given settings and return a copy of the
 * pixels. Rows come back in reverse order, so the expected bytes begin with the last row of the
 * input.
 */
#include "imaging/ToneMapper.h"

#include <Imath/half.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <limits>

namespace imaging {
namespace {

using testing::ElementsAre;

struct Rgba {
  float r, g, b, a;
};

// Neither exposure nor vignette, nothing behind the picture, and colours as they are.
const ToneMappingData kPlain{.tonemap_operator_type = ToneMappingOperator::kLinear};

std::vector<std::uint8_t> Map(const ToneMappingData& settings, cgmath::Size<int> size,
                              const std::vector<Rgba>& pixels) {
  std::vector<half> halves;
  for (const Rgba& pixel : pixels) halves.insert(halves.end(), {pixel.r, pixel.g, pixel.b, pixel.a});
  auto storage = std::make_shared<std::vector<std::uint8_t>>(halves.size() * sizeof(half));
  std::memcpy(storage->data(), halves.data(), storage->size());
  const auto image =
      std::make_shared<const Image<unsigned short>>(storage, size, size.width * 8, PixelFormat::Channels::kRGBA);
  return *ToneMapper(settings).Apply(image)->GetPixels();
}

std::vector<std::uint8_t> Map(const ToneMappingData& settings, Rgba pixel) { return Map(settings, {1, 1}, {pixel}); }

TEST(ToneMapper, EncodesAsSrgbAndTurnsTheRowsOver) {
  EXPECT_THAT(Map(kPlain, {1, 2}, {{.5f, .5f, .5f, 1}, {1, 0, 0, 1}}), ElementsAre(255, 0, 0, 255, 188, 188, 188, 255));
}

TEST(ToneMapper, DividesColoursByAlphaWhenNothingIsBehind) {
  // .25 / .5 = .5, which encodes to 188. An alpha of .001 is less than one step of a byte, and the
  // whole pixel is expected to be 0 rather than a clipped white.
  EXPECT_THAT(Map(kPlain, {.25f, .25f, .25f, .5f}), ElementsAre(188, 188, 188, 127));
  EXPECT_THAT(Map(kPlain, {.25f, .25f, .25f, .001f}), ElementsAre(0, 0, 0, 0));
}

TEST(ToneMapper, ShowsCheckersThroughTransparentPixels) {
  ToneMappingData settings = kPlain;
  settings.exposure = 3;  // must not brighten the checkers
  settings.backplate_type = BackplateType::kCheckers;
  settings.checkers_size = 2;
  settings.checkers_color_even = {0, 0, 0};
  settings.checkers_color_odd = {1, 1, 1};
  const std::vector<Rgba> clear(6, Rgba{});
  // Columns 0 and 1 fall into an even checker and column 2 into an odd one, while alpha stays 0.
  EXPECT_THAT(Map(settings, {3, 1}, {clear.begin(), clear.begin() + 3}),
              ElementsAre(0, 0, 0, 0, 0, 0, 0, 0, 255, 255, 255, 0));

  settings.checkers_size = 0;
  EXPECT_THAT(Map(settings, {3, 1}, {clear.begin(), clear.begin() + 3}), testing::Each(0));
}

TEST(ToneMapper, MapsBrightnessWithTheChosenOperator) {
  const auto grey = [](ToneMappingOperator type, float white_point, float value) {
    ToneMappingData settings = kPlain;
    settings.tonemap_operator_type = type;
    settings.reinhard_white_point = white_point;
    return Map(settings, {value, value, value, 1})[0];
  };
  // This is the upper part of the sRGB curve, so it holds only for values above .0031.
  const auto srgb = [](float value) { return std::lround(255 * (1.055f * std::pow(value, 1 / 2.4f) - .055f)); };

  // Reinhard with white point w gives x * (1 + x / (w * w)) / (1 + x). For x = 1 that is 1 with w
  // = 1, and 1.0625 / 2 = .53125 with w = 4.
  EXPECT_EQ(grey(ToneMappingOperator::kReinhard, 1, 1), 255);
  EXPECT_EQ(grey(ToneMappingOperator::kReinhard, 4, 1), srgb(.53125f));
  EXPECT_EQ(grey(ToneMappingOperator::kACES, 4, 1), srgb(.53125f));
  EXPECT_EQ(grey(ToneMappingOperator::kFilmic, 4, 1), srgb(.53125f));
  EXPECT_EQ(grey(ToneMappingOperator::kReinhard, 0, 1), 255);
  // The neutral operator takes .04 off this grey, .5 - .04 = .46. An unknown operator leaves .5 as
  // it is, hence 188.
  EXPECT_EQ(grey(ToneMappingOperator::kPbrNeutral, 1, .5f), srgb(.46f));
  EXPECT_EQ(grey(static_cast<ToneMappingOperator>(9), 1, .5f), 188);
}

TEST(ToneMapper, DarkensTheCornersByTheVignette) {
  ToneMappingData settings = kPlain;
  settings.vignette = 1;
  // Light falls with the squared distance from the middle: the corner at .5 gets nothing, and the
  // two pixels at .25 keep half, which encodes to 188.
  const auto pixels = Map(settings, {2, 2}, std::vector<Rgba>(4, Rgba{1, 1, 1, 1}));
  // The bottom left pixel lies at the corner, the top right one in the middle.
  EXPECT_THAT(pixels, ElementsAre(188, 188, 188, 255, 255, 255, 255, 255, 0, 0, 0, 255, 188, 188, 188, 255));
}

TEST(ToneMapper, TakesOddNumbersForTheirNearestColour) {
  const float infinity = std::numeric_limits<float>::infinity(), nan = std::numeric_limits<float>::quiet_NaN();
  EXPECT_THAT(Map(kPlain, {infinity, nan, -infinity, nan}), ElementsAre(255, 0, 0, 255));
  // 2^-24 is the smallest positive half, far below one step of a byte.
  EXPECT_THAT(Map(kPlain, {0, 0x1p-24f, 0, 1}), ElementsAre(0, 0, 0, 255));
}

}  // namespace
}  // namespace imaging
