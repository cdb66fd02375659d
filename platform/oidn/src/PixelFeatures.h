#pragma once

#include <array>
#include <cmath>

#include "Picture.h"

namespace oidn {

constexpr int kInputChannels = 32;

// Half of the network's input for 2 x 2 pixels: their colours as logarithms that also know black, the mean of their
// hues, and the noise level. Noise is in the brightness most of all, and a hue is the same however bright the pixel.
inline void EncodePixels(const Picture& picture, int left, int top, float* features) {
  constexpr int kHue = 12, kNoise = 15;
  for (int i = 0; i < 4; ++i) {
    const Pixel color = *picture.At(left + i % 2, top + i / 2);
    const float sum = color[0] + color[1] + color[2];
    const float size = std::abs(color[0]) + std::abs(color[1]) + std::abs(color[2]);
    for (int c = 0; c < 3; ++c) {
      features[3 * i + c] = std::copysign(0.25f * std::log2(1 + 16 * std::abs(color[c])), color[c]);
      features[kHue + c] += 0.25f * (3 * color[c] - sum) / (size + 1e-3f);
    }
  }

  // The diagonal Haar coefficient is nearly all noise (Donoho and Johnstone, 1994). As a logarithm it tells little
  // noise from none, which the colours hardly do.
  float diagonal = 0;
  for (int c = 0; c < 3; ++c) diagonal += std::abs(features[c] - features[3 + c] - features[6 + c] + features[9 + c]);
  features[kNoise] = 0.125f * std::log2(1 + 500 * diagonal);
}

// Space to depth: the input at a place of a map of half the size. The features must be 0 before.
inline void EncodeInput(const Picture& sharpened, const Picture& noisy, int x, int y, float* features) {
  EncodePixels(sharpened, 2 * x, 2 * y, features);
  EncodePixels(noisy, 2 * x, 2 * y, features + kInputChannels / 2);
}

}  // namespace oidn
