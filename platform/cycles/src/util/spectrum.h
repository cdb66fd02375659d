#pragma once

#include <array>

#include "util/types.h"

namespace ccl {

// Spectra are sampled from 380 to 780 nm.
inline constexpr int kWavelengthCount = 21;
inline constexpr float kWavelengthStep = 20;
using Spectrum = std::array<float, kWavelengthCount>;

// The eye's responses x, y and z, CIE 1931, 2 degrees.
inline constexpr std::array<float3, kWavelengthCount> kEyeResponse = {{
    {0.0014f, 0.0000f, 0.0065f}, {0.0143f, 0.0004f, 0.0679f}, {0.1344f, 0.0040f, 0.6456f}, {0.3483f, 0.0230f, 1.7471f},
    {0.2908f, 0.0600f, 1.6692f}, {0.0956f, 0.1390f, 0.8130f}, {0.0049f, 0.3230f, 0.2720f}, {0.0633f, 0.7100f, 0.0782f},
    {0.2904f, 0.9540f, 0.0203f}, {0.5945f, 0.9950f, 0.0039f}, {0.9163f, 0.8700f, 0.0017f}, {1.0622f, 0.6310f, 0.0008f},
    {0.8544f, 0.3810f, 0.0002f}, {0.4479f, 0.1750f, 0.0000f}, {0.1649f, 0.0610f, 0.0000f}, {0.0468f, 0.0170f, 0.0000f},
    {0.0114f, 0.0041f, 0.0000f}, {0.0029f, 0.0010f, 0.0000f}, {0.0007f, 0.0002f, 0.0000f}, {0.0002f, 0.0001f, 0.0000f},
    {0.0000f, 0.0000f, 0.0000f},
}};

// To linear RGB with the primaries and the white (D65) of sRGB. Colours outside of it get negative parts.
inline float3 XyzToRgb(float3 xyz) {
  return {3.2404542f * xyz.x - 1.5371385f * xyz.y - 0.4985314f * xyz.z,
          -0.9692660f * xyz.x + 1.8760108f * xyz.y + 0.0415560f * xyz.z,
          0.0556434f * xyz.x - 0.2040259f * xyz.y + 1.0572252f * xyz.z};
}

}  // namespace ccl
