#pragma once

#include "util/math.h"

namespace ccl {

// Share of unpolarised light that a smooth dielectric reflects. `ior` is that of the far side relative to the near one.
inline float FresnelDielectric(float cosine, float ior) {
  const float g2 = ior * ior - 1 + cosine * cosine;
  if (g2 <= 0) return 1;  // total internal reflection
  const float g = std::sqrt(g2);
  const float a = (g - cosine) / (g + cosine);
  const float b = ((g + cosine) * cosine - 1) / ((g - cosine) * cosine + 1);
  return 0.5f * a * a * (1 + b * b);
}

inline float ReflectanceAtNormal(float ior) { return sqr((ior - 1) / (ior + 1)); }

// Where a dielectric's reflectance stands between that at normal incidence (0) and total (1).
inline float FresnelShape(float cosine, float ior) {
  const float f0 = ReflectanceAtNormal(ior);
  if (f0 < 1e-7f) return 0;
  return saturate((FresnelDielectric(cosine, ior) - f0) / (1 - f0));
}

inline float Pow5(float x) { return sqr(sqr(x)) * x; }

// Schlick's curve for metals, less a term that is strongest near 82 degrees.
inline float3 FresnelF82(float cosine, float3 f0, float3 f82) {
  const float c = saturate(1 - cosine), c5 = Pow5(c);
  return max(mix(f0, float3{1, 1, 1}, c5) - f82 * (cosine * c5 * c), float3{0, 0, 0});
}

// The factor of that term, such that Schlick's value at cos = 1/7 is multiplied by the tint.
inline float3 F82Factor(float3 f0, float3 edge_tint) {
  constexpr float kSixSevenths = 6.0f / 7,
                  k5 = kSixSevenths * kSixSevenths * kSixSevenths * kSixSevenths * kSixSevenths;
  return mix(f0, float3{1, 1, 1}, k5) * (float3{1, 1, 1} - edge_tint) * (7 / (k5 * kSixSevenths));
}

}  // namespace ccl
