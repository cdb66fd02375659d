/*
 * Turns spectra and black bodies into linear RGB. Both pass a function of wavelength to one
 * integral, which weights it by the matching functions from 380 to 780 nm and sends the resulting
 * XYZ through a fixed matrix.
 */
#include "Color.h"

#include <algorithm>
#include <cmath>

namespace pbrt {
namespace {

// Colour matching functions as sums of Gaussians whose sides differ in width (Wyman, Sloan, Shirley 2013).
float Lobe(float wavelength, float peak, float left, float right) {
  // The side factors are reciprocal widths: a larger one makes that side narrower.
  const float t = (wavelength - peak) * (wavelength < peak ? left : right);
  return std::exp(-0.5f * t * t);
}

vec3f MatchColor(float w) {
  return {0.362f * Lobe(w, 442.0f, 0.0624f, 0.0374f) + 1.056f * Lobe(w, 599.8f, 0.0264f, 0.0323f) -
              0.065f * Lobe(w, 501.1f, 0.0490f, 0.0382f),
          0.821f * Lobe(w, 568.8f, 0.0213f, 0.0247f) + 0.286f * Lobe(w, 530.9f, 0.0613f, 0.0322f),
          1.217f * Lobe(w, 437.0f, 0.0845f, 0.0278f) + 0.681f * Lobe(w, 459.0f, 0.0385f, 0.0725f)};
}

template <class Function>
vec3f IntegrateToRgb(const Function& value_at) {
  vec3f xyz;
  float total = 0;
  for (float w = 380; w <= 780; w += 5) {
    const vec3f match = MatchColor(w);
    const float value = value_at(w);
    xyz = {xyz.x + value * match.x, xyz.y + value * match.y, xyz.z + value * match.z};
    total += match.y;
  }
  // Dividing by the summed y weights gives a constant 1 the luminance 1, whatever the step.
  return XyzToRgb({xyz.x / total, xyz.y / total, xyz.z / total});
}

}  // namespace

vec3f XyzToRgb(vec3f c) {
  // Strongly saturated colours can come out with negative components; nothing is clamped here.
  return {3.240479f * c.x - 1.537150f * c.y - 0.498535f * c.z, -0.969256f * c.x + 1.875991f * c.y + 0.041556f * c.z,
          0.055648f * c.x - 0.204043f * c.y + 1.057311f * c.z};
}

vec3f SpectrumToRgb(Spectrum spectrum) {
  auto& samples = spectrum.spd;
  // The binary search below needs ascending wavelengths. There must be at least one sample, since
  // the ends are read unchecked.
  std::ranges::sort(samples);
  return IntegrateToRgb([&](float wavelength) {
    // Linear between samples, constant beyond the outermost.
    const auto after = std::ranges::lower_bound(samples, wavelength, {}, &std::pair<float, float>::first);
    if (after == samples.begin()) return samples.front().second;
    if (after == samples.end()) return samples.back().second;
    const auto before = after - 1;
    // Samples (400, 1) and (500, 3) give t = 0.25 and the value 1.5 at 425.
    const float t = (wavelength - before->first) / (after->first - before->first);
    return before->second + t * (after->second - before->second);
  });
}

vec3f BlackbodyToRgb(float kelvin, float scale) {
  // Written as a negation so that NaN ends here too.
  if (!(kelvin > 0)) return {0, 0, 0};
  const auto planck = [&](double wavelength_nm) {
    const double metres = wavelength_nm * 1e-9;
    return std::pow(metres, -5.0) / std::expm1(0.0143877688 / (metres * kelvin));
  };
  // Wien's law gives the peak in nanometres, about 580 for 5000 K.
  const double strongest = planck(2.8977721e6 / kelvin);
  return IntegrateToRgb([&](float w) { return static_cast<float>(scale * planck(w) / strongest); });
}

}  // namespace pbrt
