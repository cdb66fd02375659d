#pragma once

#include <array>
#include <cmath>

#include "Kernels.h"

namespace oidn {

constexpr int kInputChannels = 16;

// The network's input for 2 x 2 pixels: their colours as logarithms that also know black, the mean of their hues, and
// the noise level. Noise is in the brightness most of all, and a hue is the same however bright the pixel.
// The features must be 0 before.
inline void EncodePixels(const std::array<Pixel, 4>& pixels, float* features) {
  constexpr int kHue = 12, kNoise = 15;
  for (int i = 0; i < 4; ++i) {
    const Pixel color = pixels[i];
    const float sum = color[0] + color[1] + color[2];
    for (int c = 0; c < 3; ++c) {
      features[3 * i + c] = 0.25f * std::log2(1 + 16 * color[c]);
      features[kHue + c] += 0.25f * (3 * color[c] - sum) / (sum + 1e-3f);
    }
  }

  // The diagonal Haar coefficient is nearly all noise (Donoho and Johnstone, 1994). As a logarithm it tells little
  // noise from none, which the colours hardly do.
  float diagonal = 0;
  for (int c = 0; c < 3; ++c) diagonal += std::abs(features[c] - features[3 + c] - features[6 + c] + features[9 + c]);
  features[kNoise] = 0.125f * std::log2(1 + 500 * diagonal);
}

}  // namespace oidn
