#pragma once

#include "util/types.h"

namespace ccl {

// Hue, saturation and lightness, all 0 to 1.
float3 RgbToHsl(float3 rgb);
float3 HslToRgb(float3 hsl);

// The colour of a glowing body, at luminance 1.
float3 BlackbodyColor(float kelvin);

float SrgbToLinear(float value);

}  // namespace ccl
