/*
 * Blurs white noise by a known spill, then checks that EstimateSpill finds that value from the
 * picture alone and that Sharpen undoes Blur almost exactly.
 */
#include "Whitening.h"

#include <gtest/gtest.h>

#include <random>

namespace {

oidn::Picture MakeNoise(int width, int height) {
  std::mt19937 random(1);
  std::exponential_distribution<float> light;
  oidn::Picture picture(width, height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) *picture.At(x, y) = oidn::Pixel{light(random), light(random), light(random), 0};
  }
  return picture;
}

TEST(WhiteningTest, FindsTheBlurOfNoiseAndTakesItOut) {
  constexpr int kWidth = 256, kHeight = 192;
  const oidn::Picture white = MakeNoise(kWidth, kHeight);
  for (const float spill : {0.0f, 0.12f, 0.18f}) {
    oidn::Picture picture = white;
    oidn::Blur(picture, spill);
    // A slight blur hardly shows in the noise, and hardly matters.
    EXPECT_NEAR(oidn::EstimateSpill(picture), spill, spill == 0 ? 0.04f : 0.015f);

    // Takes the true spill, not the estimate, so that an error of the estimate cannot show up in
    // the difference below.
    oidn::Sharpen(picture, spill);
    float worst = 0;
    for (int y = 0; y < kHeight; ++y) {
      // Compares green only, at each pixel up to the borders.
      for (int x = 0; x < kWidth; ++x) worst = std::max(worst, std::abs((*picture.At(x, y) - *white.At(x, y))[1]));
    }
    EXPECT_LT(worst, 1e-4f) << spill;
  }
}

}  // namespace
