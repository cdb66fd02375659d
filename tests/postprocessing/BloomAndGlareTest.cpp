/*
 * Renders a small lamp on black and checks where bloom and glare put light around it. Each test
 * sets the effect, shows a frame and compares single pixels of the 8-bit picture. Calling Show
 * without a frame draws the last one again, which is how the tests see a changed setting on a
 * finished render.
 */
#include "Chain.h"
#include "world/rendering/PostProcessing.h"
#include "world/rendering/RenderMethod.h"

namespace postprocessing {
namespace {

constexpr cgmath::Size<int> kSize{64, 64};

// Black but for a square of light around the centre.
std::vector<Light> LampInTheDark(float brightness) {
  // The lamp covers pixels 30 to 33, so its centre is at 31.5 and pixels 25 and 38 are equally far
  // from it.
  std::vector<Light> frame(static_cast<std::size_t>(kSize.width * kSize.height));
  for (const int y : {30, 31, 32, 33}) {
    for (const int x : {30, 31, 32, 33})
      frame[static_cast<std::size_t>(y * kSize.width + x)] = {brightness, brightness, brightness};
  }
  return frame;
}

// Reads red only, which is enough for grey light. The row length is that of kSize, so pictures of
// other sizes can't be read with it.
int At(const std::vector<Pixel>& picture, int x, int y) {
  return picture[static_cast<std::size_t>(y * kSize.width + x)].x;
}

class BloomAndGlare : public Chain {
 protected:
  // With the linear operator and no exposure, 1 is white, so the brightness of a lamp tells
  // directly whether it is above white.
  BloomAndGlare() { Set(world::ToneMappingData{.tonemap_operator_type = world::ToneMappingOperator::kLinear}); }
};

TEST_F(BloomAndGlare, BloomGlowsAlikeInAllDirectionsAndFades) {
  Set(world::BloomGlareData{.enable = true, .bloom_power = 1});
  const std::vector<Pixel> picture = Show(kSize, LampInTheDark(8));

  const int near = At(picture, 38, 31);
  const int far = At(picture, 50, 31);
  EXPECT_GT(near, far);
  EXPECT_GT(far, 0);
  // All of these are 6.5 pixels from the centre, like the near one.
  for (const auto& [x, y] : {std::pair{25, 31}, {31, 25}, {31, 38}}) EXPECT_NEAR(At(picture, x, y), near, 3);
}

TEST_F(BloomAndGlare, GlareHasItsRaysWhereTheyAreAskedFor) {
  Set(world::BloomGlareData{
      .enable = true, .glare_power = 1, .glare_ray_count = 2, .glare_angle = 90, .glare_blur = 0});
  const std::vector<Pixel> picture = Show(kSize, LampInTheDark(50));

  // Two rays at 90 degrees point straight up and down. Rows 40 and 23 are 8.5 pixels from the
  // centre, and the same distances sideways have to stay dark.
  EXPECT_GT(At(picture, 31, 40), 20);
  EXPECT_GT(At(picture, 31, 23), 20);
  EXPECT_LT(At(picture, 40, 31), 2);
  EXPECT_LT(At(picture, 23, 31), 2);
}

// The rays are drawn in tiles, and only where light is in reach.
TEST_F(BloomAndGlare, AStarLooksTheSameWhereverItsLampStands) {
  constexpr cgmath::Size<int> kLarge{400, 400};
  const auto show_lamp = [&](int x, int y) {
    std::vector<Light> frame(static_cast<std::size_t>(kLarge.width * kLarge.height));
    // The offsets of a block of two by two pixels: two neighbours, and the two in the next row.
    for (const int i : {0, 1, kLarge.width, kLarge.width + 1}) {
      frame[static_cast<std::size_t>(y * kLarge.width + x + i)] = {500, 500, 500};
    }
    return Show(kLarge, frame);
  };
  Set(world::BloomGlareData{.enable = true, .glare_power = 0.6f, .glare_ray_count = 5, .glare_angle = 20});
  const std::vector<Pixel> star = show_lamp(180, 180);

  // The two shifts share no divisor above 2, so tiles larger than that cut the moved star in other
  // places.
  constexpr int kShiftX = 26, kShiftY = 42;
  const std::vector<Pixel> shifted = show_lamp(180 + kShiftX, 180 + kShiftY);

  // The window stays inside the picture after the shift: 299 + 42 = 341 is below 400.
  for (std::size_t y = 60; y < 300; ++y) {
    for (std::size_t x = 60; x < 300; ++x) {
      // ASSERT stops at the first difference; EXPECT could report up to 240 * 240 of them.
      ASSERT_NEAR(star[y * 400 + x].x, shifted[(y + kShiftY) * 400 + x + kShiftX].x, 1) << x << ", " << y;
    }
  }
}

TEST_F(BloomAndGlare, OnlyLightAboveWhiteSpillsOver) {
  Set(world::BloomGlareData{.enable = true, .bloom_power = 1, .glare_power = 1});
  // Pixel 36 lies just outside the lamp, so light there can only have spilled over.
  EXPECT_EQ(At(Show(kSize, LampInTheDark(0.9f)), 36, 31), 0);

  // One stop more makes it brighter than white.
  Set(world::ToneMappingData{.exposure = 1, .tonemap_operator_type = world::ToneMappingOperator::kLinear});
  // 0.9 * 2 = 1.8: the exposure is applied before the comparison with white.
  EXPECT_GT(At(Show(), 36, 31), 0);
}

TEST_F(BloomAndGlare, ChangesShowOnAFinishedRender) {
  const auto frame = LampInTheDark(8);
  Set(world::BloomGlareData{.enable = true, .bloom_power = 0.2f});
  const int weak = At(Show(kSize, frame), 36, 31);
  Set(world::BloomGlareData{.enable = true, .bloom_power = 1});
  const int strong = At(Show(), 36, 31);
  Set(world::BloomGlareData{.enable = false, .bloom_power = 1});

  EXPECT_GT(weak, 0);
  EXPECT_GT(strong, weak);
  // The power is still 1, so it is the switch that has to turn the glow off.
  EXPECT_EQ(At(Show(), 36, 31), 0);
}

TEST_F(BloomAndGlare, StayAwayFromInformationViews) {
  Set(world::BloomGlareData{.enable = true, .bloom_power = 1, .glare_power = 1});
  // Albedo shows data rather than light, so even a lamp of 8 must not glow.
  Set(world::RenderMethodData{.method = world::RenderMethod::kAlbedo});
  EXPECT_EQ(At(Show(kSize, LampInTheDark(8)), 36, 31), 0);
}

TEST_F(BloomAndGlare, SurviveAPixelThatIsNoNumberAndPicturesOfAnySize) {
  Set(world::BloomGlareData{.enable = true, .bloom_power = 1, .glare_power = 1});
  auto frame = LampInTheDark(8);
  // A blur spreads a NaN to every pixel it reaches, so one of them could wipe out the glow. Both
  // bad pixels are away from the lamp, in rows 1 and 3.
  frame[100].r = std::numeric_limits<float>::quiet_NaN();
  frame[200].g = std::numeric_limits<float>::infinity();
  EXPECT_GT(At(Show(kSize, frame), 38, 31), 0);
  // The infinite pixel must not flood the far corner with white.
  EXPECT_LT(At(Show(kSize, frame), 63, 63), 255);

  for (const cgmath::Size<int> size : {cgmath::Size<int>{1, 5}, {2, 2}, {7, 3}}) {
    const std::vector<Light> grey(static_cast<std::size_t>(size.width * size.height), {0.25f, 0.25f, 0.25f});
    // 0.25 is below white, so nothing is added, and the sRGB curve gives 0.537 * 255 = 137.
    EXPECT_THAT(Show(size, grey), testing::Each(Pixel{137, 137, 137, 255}));
  }
}

}  // namespace
}  // namespace postprocessing
