#pragma once

#include "util/math.h"

// Fine fibres standing on a surface (Estevez and Kulla, "Production Friendly Microfacet Sheen BRDF", 2017).
namespace ccl {

// Smoother fibres look no different from these.
inline constexpr float kLeastSheenRoughness = 0.1f;

// Reflected radiance for unit irradiance, including the cosine of the outgoing direction. `half_sine` is the sine
// between the half vector and the normal.
inline float SheenReflection(float cosine_in, float cosine_out, float half_sine, float roughness) {
  const float sharpness = 1 / sqr(std::max(roughness, kLeastSheenRoughness));
  const float distribution = (2 + sharpness) * std::pow(half_sine, sharpness) * (0.5f / kPi);
  const float visibility = 1 / (4 * (cosine_in + cosine_out - cosine_in * cosine_out));
  return distribution * visibility * cosine_out;
}

}  // namespace ccl
