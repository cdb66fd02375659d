/*
 * Checks the sRGB decoding curve against a known mid-grey value and its fixed ends 0 and 1, then
 * decodes and re-encodes all 256 byte values.
 */
#include "cgmath/SrgbCurve.h"

#include <gtest/gtest.h>

namespace cgmath {
namespace {

TEST(SrgbCurve, LeadsFromEveryByteToLinearLightAndBack) {
  EXPECT_NEAR(DecodeSrgb(0.5f), 0.21404f, 1e-5f);
  EXPECT_EQ(DecodeSrgb({0, 1, 0.0f}), (RgbColor<float>{0, 1, 0}));
  for (int byte = 0; byte < 256; ++byte) {
    const float value = static_cast<float>(byte) / 255;
    EXPECT_NEAR(EncodeSrgb(DecodeSrgb(value)), value, 1e-5f) << byte;
  }
}

}  // namespace
}  // namespace cgmath
