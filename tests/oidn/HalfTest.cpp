/*
 * Checks the conversion between 16-bit and 32-bit floats, over all finite bit patterns and at the
 * edges of the range.
 */
#include "Half.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace oidn {
namespace {

TEST(Half, KeepsEveryNumber) {
  for (std::uint32_t bits = 0; bits < 0x10000; ++bits) {
    const auto half = static_cast<std::uint16_t>(bits);
    const std::uint16_t magnitude = half & 0x7fff;
    if (magnitude >= 0x7c00) continue;  // infinity and what is no number
    ASSERT_EQ(FloatToHalf(HalfToFloat(half)), half);
    // The definition of the format.
    const int exponent = magnitude >> 10;
    // For 0x3c00 the exponent is 15, which gives 0x400 * 2^(15 - 25) = 1. Exponent 0 has no
    // implied leading bit.
    const float value = exponent == 0 ? std::ldexp(static_cast<float>(magnitude), -24)
                                      : std::ldexp(static_cast<float>(0x400 | (magnitude & 0x3ff)), exponent - 25);
    ASSERT_EQ(std::abs(HalfToFloat(half)), value);
  }
}

TEST(Half, RoundsToTheNearestAndStaysFinite) {
  EXPECT_EQ(FloatToHalf(1 + 0x1p-11f), 0x3c00);  // half way: to the even one
  // Three quarters of a step above 1, so it rounds up.
  EXPECT_EQ(FloatToHalf(1 + 0x1.8p-11f), 0x3c01);
  EXPECT_EQ(FloatToHalf(1e9f), 0x7bff);
  EXPECT_EQ(FloatToHalf(std::numeric_limits<float>::quiet_NaN()), 0);
  EXPECT_EQ(HalfToFloat(0x7c00), 65504);
  EXPECT_EQ(HalfToFloat(0x7e00), 0);
}

}  // namespace
}  // namespace oidn
