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

// Keeps neighbouring points of the square neighbours on the disc (Shirley and Chiu).
inline float2 SquareToDisk(float2 u) {
  const float a = 2 * u.x - 1, b = 2 * u.y - 1;
  if (a == 0 && b == 0) return {0, 0};
  const bool a_leads = std::abs(a) > std::abs(b);
  const float radius = a_leads ? a : b;
  const float angle = a_leads ? kPi / 4 * (b / a) : kPi / 2 - kPi / 4 * (a / b);
  return {radius * std::cos(angle), radius * std::sin(angle)};
}

// Around +z, pdf cos / pi.
inline float3 SquareToCosineHemisphere(float2 u) {
  const float2 disk = SquareToDisk(u);
  return {disk.x, disk.y, safe_sqrt(1 - disk.x * disk.x - disk.y * disk.y)};
}

inline float3 SquareToSphere(float2 u) {
  const float z = 1 - 2 * u.x, r = safe_sqrt(1 - z * z), angle = 2 * kPi * u.y;
  return {r * std::cos(angle), r * std::sin(angle), z};
}

// Around +z, even over the solid angle 2 pi * one_minus_cos.
inline float3 SquareToCone(float2 u, float one_minus_cos) {
  const float2 disk = SquareToDisk(u);
  const float r2 = disk.x * disk.x + disk.y * disk.y;
  const float drop = r2 * one_minus_cos;  // 1 - z
  const float stretch = std::sqrt(one_minus_cos * std::max(2 - drop, 0.0f));
  return {disk.x * stretch, disk.y * stretch, 1 - drop};
}

}  // namespace ccl
