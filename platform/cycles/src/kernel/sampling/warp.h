#pragma once

#include "util/math.h"

// Maps from the unit square to directions and shapes, and the frames they are relative to.
namespace ccl {

// An orthonormal basis around z.
struct Frame {
  float3 x, y, z;

  float3 ToWorld(float3 v) const { return x * v.x + y * v.y + z * v.z; }
  float3 ToLocal(float3 v) const { return {dot(x, v), dot(y, v), dot(z, v)}; }
};

// Duff et al., "Building an Orthonormal Basis, Revisited", 2017.
inline Frame FrameAround(float3 z) {
  const float sign = std::copysign(1.0f, z.z);
  const float a = -1.0f / (sign + z.z), b = z.x * z.y * a;
  return {{1 + sign * z.x * z.x * a, sign * b, -sign * z.x}, {b, sign + z.y * z.y * a, -z.y}, z};
}

// With x as near to `tangent` as the normal allows.
inline Frame FrameAround(float3 z, float3 tangent) {
  const float3 y = cross(z, tangent);
  const float length = len(y);
  if (!(length > 1e-6f)) return FrameAround(z);
  const float3 unit_y = y * (1 / length);
  return {cross(unit_y, z), unit_y, z};
}

// Cosine and sine of an angle of up to an eighth of a turn either way, as exact as floats are.
inline float2 SmallAngleCosSin(float angle) {
  const float a2 = angle * angle;
  return {1 + a2 * (-0.5f + a2 * (4.1666646e-2f + a2 * (-1.3887316e-3f + a2 * 2.4433157e-5f))),
          angle * (1 + a2 * (-1.6666655e-1f + a2 * (8.3321609e-3f + a2 * -1.9515296e-4f)))};
}

// The point of the unit circle after a share of a turn, 0 to 1.
inline float2 UnitToCircle(float u) {
  const float2 quarter = SmallAngleCosSin((u - 0.5f) * (kPi / 2));
  const float2 half{sqr(quarter.x) - sqr(quarter.y), 2 * quarter.x * quarter.y};
  return {sqr(half.y) - sqr(half.x), -2 * half.x * half.y};
}

// Keeps neighbouring points of the square neighbours on the disc (Shirley and Chiu). Without branches, which random
// numbers would make the processor guess wrong.
inline float2 SquareToDisk(float2 u) {
  const float a = 2 * u.x - 1, b = 2 * u.y - 1;
  const float radius = std::max(std::abs(a), std::abs(b)), lesser = std::min(std::abs(a), std::abs(b));
  const float2 octant = SmallAngleCosSin(kPi / 4 * lesser / std::max(radius, 1e-20f)) * radius;
  const float swap = (octant.y - octant.x) * (0.5f + std::copysign(0.5f, std::abs(b) - std::abs(a)));
  return {std::copysign(octant.x + swap, a), std::copysign(octant.y - swap, b)};
}

// Around +z, pdf cos / pi.
inline float3 SquareToCosineHemisphere(float2 u) {
  const float2 disk = SquareToDisk(u);
  return {disk.x, disk.y, safe_sqrt(1 - disk.x * disk.x - disk.y * disk.y)};
}

inline float3 SquareToSphere(float2 u) {
  const float z = 1 - 2 * u.x, r = safe_sqrt(1 - z * z);
  const float2 around = UnitToCircle(u.y) * r;
  return {around.x, around.y, z};
}

// Around +z, even over the cone's solid angle.
inline float ConePdf(float one_minus_cos) { return 1 / (2 * kPi * one_minus_cos); }
inline float3 SquareToCone(float2 u, float one_minus_cos) {
  const float2 disk = SquareToDisk(u);
  const float r2 = disk.x * disk.x + disk.y * disk.y;
  const float drop = r2 * one_minus_cos;  // 1 - z
  const float stretch = std::sqrt(one_minus_cos * std::max(2 - drop, 0.0f));
  return {disk.x * stretch, disk.y * stretch, 1 - drop};
}

}  // namespace ccl
