#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

namespace oidn {

// Half floats in a form that compilers turn into vector code. What is no number becomes 0, infinity the largest half.

inline float HalfToFloat(std::uint16_t half) {
  const std::uint32_t magnitude = half & 0x7fffu;
  const std::uint32_t bounded = magnitude > 0x7c00u ? 0 : std::min(magnitude, 0x7bffu);
  // Moved into place, the exponent lacks the difference of the biases; the product also makes subnormals right.
  const float value = std::bit_cast<float>(bounded << 13) * 0x1p112f;
  return (half & 0x8000u) ? -value : value;
}

inline std::uint16_t FloatToHalf(float value) {
  constexpr float kLargest = 65504;
  const float bounded = value == value ? std::clamp(value, -kLargest, kLargest) : 0;
  const std::uint32_t bits = std::bit_cast<std::uint32_t>(bounded), sign = (bits >> 16) & 0x8000u;
  const float magnitude = std::bit_cast<float>(bits & 0x7fffffffu);
  // Below the smallest normal half, adding a half makes the float's own rounding cut off what doesn't fit.
  const std::uint32_t subnormal = std::bit_cast<std::uint32_t>(magnitude + 0.5f) - 0x3f000000u;
  const std::uint32_t scaled = std::bit_cast<std::uint32_t>(magnitude * 0x1p-112f);
  const std::uint32_t normal = (scaled + 0x0fffu + ((scaled >> 13) & 1)) >> 13;
  return static_cast<std::uint16_t>(sign | (magnitude < 0x1p-14f ? subnormal : normal));
}

}  // namespace oidn
