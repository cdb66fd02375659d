/*
 * Checks the way from sampled spectra to RGB colors: interpolation between samples, conversion by
 * way of XYZ, and the spectrum of a glowing black body. BlackbodyColor chains the last two on the
 * CIE wavelengths.
 */
#include "cgmath/Spectrum.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>

namespace cgmath {
namespace {

RgbColor<float> BlackbodyColor(float kelvin) {
  std::array<float, kCieSampleCount> radiance;
  BlackbodyNormalized(kCieWavelengths.data(), kCieSampleCount, kelvin, radiance.data());
  return FromSampledSpectrum(kCieWavelengths.data(), radiance.data(), kCieSampleCount);
}

TEST(Spectrum, InterpolatesBetweenItsSamplesAndHoldsTheOuterOnes) {
  const float wavelengths[] = {400, 500, 600}, values[] = {1, 3, 2};
  // 450 lies halfway between 1 and 3, which gives 2; 575 is three quarters of the way from 3 to 2,
  // which gives 2.25.
  const std::pair<float, float> expected[] = {{300, 1}, {400, 1}, {450, 2}, {500, 3}, {575, 2.25f}, {600, 2}, {700, 2}};

  for (const auto& [wavelength, value] : expected) {
    EXPECT_FLOAT_EQ(InterpolateSpectrumSamples(wavelengths, values, 3, wavelength), value) << wavelength;
  }
}

TEST(Spectrum, ConstantSpectrumHasTheColourOfEqualEnergyLight) {
  // The single sample is held on both sides, which makes the spectrum constant.
  const float wavelength = 500, value = 1;

  const RgbColor<float> color = FromSampledSpectrum(&wavelength, &value, 1);

  EXPECT_NEAR(color.r, 1.202f, 2e-3f);
  EXPECT_NEAR(color.g, 0.946f, 2e-3f);
  EXPECT_NEAR(color.b, 0.907f, 2e-3f);
}

TEST(Spectrum, DaylightWhitePointIsWhite) {
  const float d65[] = {0.9505f, 1.0f, 1.089f};

  const RgbColor<float> color = FromXYZ(d65);

  EXPECT_NEAR(color.r, 1.0f, 2e-3f);
  EXPECT_NEAR(color.g, 1.0f, 2e-3f);
  EXPECT_NEAR(color.b, 1.0f, 2e-3f);
}

TEST(Spectrum, NormalizedBlackbodyPeaksAtOneWhereWienSays) {
  std::array<float, kCieSampleCount> radiance;
  BlackbodyNormalized(kCieWavelengths.data(), kCieSampleCount, 6500, radiance.data());

  const auto peak = std::ranges::max_element(radiance);

  EXPECT_NEAR(*peak, 1.0f, 1e-3f);
  // Wien's law puts the peak at about 2,898,000 / 6500 = 446 nm.
  EXPECT_NEAR(kCieWavelengths[peak - radiance.begin()], 446.0f, 1.0f);
}

TEST(Spectrum, BlackbodyTurnsFromRedToBlueAsItHeatsAndIsBlackWhenItDoesNotGlow) {
  EXPECT_GT(BlackbodyColor(2000).r, 3 * BlackbodyColor(2000).b);
  EXPECT_GT(BlackbodyColor(12000).b, BlackbodyColor(12000).r);
  // At 1e12 kelvin the exponent in Planck's law is about 3e-8 for 500 nm. A float rounds its
  // exponential to 1, and subtracting 1 would leave a division by zero. Such extremes must give
  // black, not infinity or NaN.
  for (const float kelvin : {0.0f, -5.0f, 1e-10f, 1e12f, std::numeric_limits<float>::max()}) {
    EXPECT_EQ(BlackbodyColor(kelvin), (RgbColor<float>{})) << kelvin;
  }
}

}  // namespace
}  // namespace cgmath
