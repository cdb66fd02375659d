/*
 * Turns sampled spectra into linear RGB and computes the spectra of glowing bodies. A spectrum
 * comes as two parallel arrays, wavelengths in nanometres and values. It is resampled at the CIE
 * wavelengths, weighted with the three CIE curves, scaled and passed to FromXYZ. The black body
 * functions fill such an array of values, which the caller owns.
 */
#include "cgmath/Spectrum.h"

#include <algorithm>
#include <cmath>

namespace cgmath {

namespace {

constexpr std::array<float, kCieSampleCount> MakeWavelengths() {
  std::array<float, kCieSampleCount> wavelengths{};
  for (std::size_t i = 0; i < kCieSampleCount; ++i) wavelengths[i] = 360.0f + static_cast<float>(i);
  return wavelengths;
}

// Planck's law.
float Radiance(float nanometres, float kelvin) {
  constexpr float kTwoHCSquared = 1.1910428e-16f;
  constexpr float kHC = 1.9864457e-25f;
  constexpr float kBoltzmann = 1.3806488e-23f;

  // The formula works in metres. Where the exponent below grows past about 88, exp becomes
  // infinite and the result is 0.
  const float l = nanometres * 1e-9f;
  const float l5 = (l * l) * (l * l) * l;
  return kTwoHCSquared / (l5 * (std::exp(kHC / (l * kBoltzmann * kelvin)) - 1.0f));
}

}  // namespace

const std::array<float, kCieSampleCount> kCieWavelengths = MakeWavelengths();

float InterpolateSpectrumSamples(const float* wavelengths, const float* values, std::size_t count, float wavelength) {
  // Needs at least one sample and ascending wavelengths. Outside their range the nearest end value
  // goes on.
  if (wavelength <= wavelengths[0]) return values[0];
  if (wavelength >= wavelengths[count - 1]) return values[count - 1];

  // The ends are handled above, so i lies between 1 and count - 1. With the values 1 at 400 nm and
  // 3 at 500 nm, 425 nm gives i = 1, t = 0.25 and the result 1.5.
  const std::size_t i = std::lower_bound(wavelengths, wavelengths + count, wavelength) - wavelengths;
  const float t = (wavelength - wavelengths[i - 1]) / (wavelengths[i] - wavelengths[i - 1]);
  return (1.0f - t) * values[i - 1] + t * values[i];
}

RgbColor<float> FromSampledSpectrum(const float* wavelengths, const float* values, std::size_t count) {
  float xyz[3] = {};
  for (std::size_t i = 0; i < kCieSampleCount; ++i) {
    const float value = InterpolateSpectrumSamples(wavelengths, values, count, kCieWavelengths[i]);
    xyz[0] += value * kCieX[i];
    xyz[1] += value * kCieY[i];
    xyz[2] += value * kCieZ[i];
  }

  // The span of the wavelengths over the integral of the luminance function times the number of samples:
  // a spectrum that is 1 everywhere gets a luminance of 1.
  constexpr float kScale = (830.0f - 360.0f) / 50329.598f;
  for (float& component : xyz) component *= kScale;
  return FromXYZ(xyz);
}

RgbColor<float> FromXYZ(const float* xyz) {
  const float x = xyz[0], y = xyz[1], z = xyz[2];
  // (1, 1, 1) gives about (1.20, 0.95, 0.91). Nothing is clamped, so strongly coloured light can
  // get negative components.
  return {3.240479f * x - 1.537150f * y - 0.498535f * z, -0.969256f * x + 1.875991f * y + 0.041556f * z,
          0.055648f * x - 0.204043f * y + 1.057311f * z};
}

void Blackbody(const float* wavelengths, std::size_t count, float kelvin, float* radiance) {
  for (std::size_t i = 0; i < count; ++i) radiance[i] = kelvin > 0.0f ? Radiance(wavelengths[i], kelvin) : 0.0f;
}

void BlackbodyNormalized(const float* wavelengths, std::size_t count, float kelvin, float* radiance) {
  Blackbody(wavelengths, count, kelvin, radiance);

  // Wien's displacement law.
  const float peak = 2.8977721e-3f / kelvin * 1e9f;
  // The divisor is the value at the true peak, about 446 nm for 6500 K, so samples that miss the
  // peak all stay below 1.
  const float highest = Radiance(peak, kelvin);
  // Far from the temperatures of lamps and stars, the numbers leave the range of floats.
  const bool shines = highest > 0.0f && std::isfinite(highest);
  for (std::size_t i = 0; i < count; ++i) radiance[i] = shines ? radiance[i] / highest : 0.0f;
}

}  // namespace cgmath
