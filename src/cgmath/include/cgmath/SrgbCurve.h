#pragma once

#include <cmath>

#include "cgmath/Color.h"

// The transfer function of sRGB (IEC 61966-2-1), between linear light and the values of a screen.
namespace cgmath {

inline float EncodeSrgb(float linear) {
  return linear <= 0.0031308f ? 12.92f * linear : 1.055f * std::pow(linear, 1 / 2.4f) - 0.055f;
}

inline float DecodeSrgb(float encoded) {
  return encoded <= 0.04045f ? encoded / 12.92f : std::pow((encoded + 0.055f) / 1.055f, 2.4f);
}

inline RgbColor<float> EncodeSrgb(const RgbColor<float>& linear) {
  return {EncodeSrgb(linear.r), EncodeSrgb(linear.g), EncodeSrgb(linear.b)};
}

inline RgbColor<float> DecodeSrgb(const RgbColor<float>& encoded) {
  return {DecodeSrgb(encoded.r), DecodeSrgb(encoded.g), DecodeSrgb(encoded.b)};
}

}  // namespace cgmath
