#pragma once

#include <cmath>

namespace imaging {

// The transfer function of sRGB (IEC 61966-2-1) for linear values from 0.
inline float EncodeSrgb(float linear) {
  return linear <= 0.0031308f ? 12.92f * linear : 1.055f * std::pow(linear, 1 / 2.4f) - 0.055f;
}

}  // namespace imaging
