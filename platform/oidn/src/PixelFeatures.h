#pragma once

#include <array>
#include <cmath>

#include "Kernels.h"

namespace oidn {

constexpr int kSeenChannels = 16;

// What the network sees of four neighbouring pixels: their colours as logarithms that also know black, and the mean of
// their hues. Noise is in the brightness most of all, and a hue is the same however bright the pixel.
// The features must be 0 before.
inline void DescribePixels(const std::array<Pixel, 4>& pixels, float* features) {
  constexpr int kHue = 12;
  for (int i = 0; i < 4; ++i) {
    const Pixel color = pixels[i];
    const float sum = color[0] + color[1] + color[2];
    for (int c = 0; c < 3; ++c) {
      features[3 * i + c] = 0.25f * std::log2(1 + 16 * color[c]);
      features[kHue + c] += 0.25f * (3 * color[c] - sum) / (sum + 1e-3f);
    }
  }
}

}  // namespace oidn
