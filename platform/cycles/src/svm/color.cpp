/*
 * Converts colours between RGB and HSL, finds the colour of a glowing body by summing its
 * spectrum, and decodes sRGB values.
 */
#include "svm/color.h"

#include <algorithm>
#include <cmath>

#include "util/math.h"
#include "util/spectrum.h"

namespace ccl {

float3 RgbToHsl(float3 rgb) {
  const float high = reduce_max(rgb), low = std::min(rgb.x, std::min(rgb.y, rgb.z));
  const float range = high - low, lightness = (high + low) / 2;
  // Grey has no hue and would divide by zero below. The negated test sends a NaN range this way
  // too.
  if (!(range > 0)) return {0, 0, lightness};

  const float saturation = range / std::max(lightness > 0.5f ? 2 - high - low : high + low, 1e-10f);
  float hue = 0;
  if (high == rgb.x) {
    // The added 6 keeps the hue from going negative: (1, 0, 0.5) gives -0.5 + 6 = 5.5, which is
    // 0.917 after the division.
    hue = (rgb.y - rgb.z) / range + (rgb.y < rgb.z ? 6 : 0);
  } else if (high == rgb.y) {
    hue = (rgb.z - rgb.x) / range + 2;
  } else {
    hue = (rgb.x - rgb.y) / range + 4;
  }
  return {hue / 6, saturation, lightness};
}

float3 HslToRgb(float3 hsl) {
  const float hue = hsl.x * 6;
  const float3 pure{saturate(std::fabs(hue - 3) - 1), saturate(2 - std::fabs(hue - 2)),
                    saturate(2 - std::fabs(hue - 4))};
  const float chroma = (1 - std::fabs(2 * hsl.z - 1)) * hsl.y;
  return (pure - float3{0.5f, 0.5f, 0.5f}) * chroma + float3{hsl.z, hsl.z, hsl.z};
}

float3 BlackbodyColor(float kelvin) {
  // Cooler bodies are too dark to see, and hotter ones hardly change any more.
  kelvin = std::clamp(kelvin, 800.0f, 12000.0f);

  float3 xyz;
  for (int i = 0; i < kWavelengthCount; ++i) {
    const float metres = (380 + static_cast<float>(i) * kWavelengthStep) * 1e-9f;
    const float radiance = std::pow(metres / 560e-9f, -5.0f) / std::expm1(1.4387769e-2f / (metres * kelvin));
    xyz += kEyeResponse[static_cast<std::size_t>(i)] * radiance;
  }
  // Dividing by y brings the luminance to 1, then colours outside the RGB range lose their
  // negative parts.
  return max(XyzToRgb(xyz / xyz.y), float3{0, 0, 0});
}

float SrgbToLinear(float value) {
  if (value <= 0.04045f) return value / 12.92f;
  return std::pow((value + 0.055f) / 1.055f, 2.4f);
}

}  // namespace ccl
