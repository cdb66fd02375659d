#pragma once

#include "kernel/sampling/warp.h"

// The GGX distribution of microfacets. All directions are in the frame of the surface, with z along its normal.
namespace ccl {

struct Roughness {
  float x, y;  // GGX alpha along the two tangents
};

// Narrower peaks than this can't be told from a mirror and don't fit into floats.
inline bool IsMirror(Roughness alpha) { return alpha.x * alpha.y < 1e-7f; }

// Pdf of microfacets with normal `half`, per projected area of the surface.
inline float GgxDistribution(float3 half, Roughness alpha) {
  const float t = sqr(half.x / alpha.x) + sqr(half.y / alpha.y) + sqr(half.z);
  return 1 / (kPi * alpha.x * alpha.y * t * t);
}

// Share of the microfacets facing a direction that are visible from it, by Smith.
inline float GgxVisible(float3 direction, Roughness alpha) {
  const float slope2 = (sqr(direction.x * alpha.x) + sqr(direction.y * alpha.y)) / sqr(direction.z);
  return 2 / (1 + std::sqrt(1 + slope2));
}

// A microfacet normal among those visible from `incoming` (Dupuy and Benyoub, "Sampling Visible GGX Normals with
// Spherical Caps", 2023).
inline float3 SampleGgxNormal(float3 incoming, Roughness alpha, float2 u) {
  const float3 i = normalize(float3{alpha.x * incoming.x, alpha.y * incoming.y, incoming.z});
  const float z = 1 - u.y * (1 + i.z);
  const float2 around = UnitToCircle(u.x) * safe_sqrt(1 - z * z);
  const float3 half{around.x + i.x, around.y + i.y, z + i.z};
  return normalize(float3{alpha.x * half.x, alpha.y * half.y, std::max(half.z, 1e-9f)});
}

inline float3 Reflect(float3 incoming, float3 normal) { return normal * (2 * dot(incoming, normal)) - incoming; }

// Direction behind the surface, or zero for total internal reflection. `ior` is that of the far side relative to the
// near one.
inline float3 Refract(float3 incoming, float3 normal, float ior) {
  const float cosine = dot(incoming, normal), eta = 1 / ior;
  const float k = 1 - eta * eta * (1 - cosine * cosine);
  if (k <= 0) return {0, 0, 0};
  return normalize(normal * (eta * cosine - std::sqrt(k)) - incoming * eta);
}

}  // namespace ccl
