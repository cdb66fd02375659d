#pragma once

#include "kernel/warp.h"

// Triangles and rectangles as seen from a point, and directions spread evenly over them.
namespace ccl {

// From a place where the corners are at `a`, `b` and `c` (van Oosterom and Strackee).
inline float SolidAngle(float3 a, float3 b, float3 c) {
  const float la = len(a), lb = len(b), lc = len(c);
  const float volume = std::abs(dot(a, cross(b, c)));
  const float denominator = la * lb * lc + dot(a, b) * lc + dot(b, c) * la + dot(c, a) * lb;
  const float angle = 2 * std::atan2(volume, denominator);
  return std::isfinite(angle) ? angle : 0;
}

// Whether a shape with these edges looks so small from a place, at the given offset from one of its corners, that even
// points on it are as good as even directions, and much cheaper.
inline bool LooksSmall(float3 corner, float3 edge_x, float3 edge_y) {
  const float size2 = std::max(len_squared(edge_x), len_squared(edge_y));
  return len_squared(corner + (edge_x + edge_y) * 0.5f) > 4 * size2;
}

// Density per solid angle of points spread evenly over an area.
inline float DensityOfArea(float area, float distance, float cosine) {
  return cosine > 0 && area > 0 ? sqr(distance) / (cosine * area) : 0;
}

// The direction of a point of the triangle with these corners (Arvo, "Stratified Sampling of Spherical Triangles",
// 1995).
inline float3 SampleSphericalTriangle(float3 corner_a, float3 corner_b, float3 corner_c, float solid_angle, float2 u) {
  const float3 a = normalize(corner_a), b = normalize(corner_b), c = normalize(corner_c);
  // Angle of the spherical triangle at a.
  const float3 ab = safe_normalize(cross(a, b)), ac = safe_normalize(cross(a, c));
  const float cos_alpha = std::clamp(dot(ab, ac), -1.0f, 1.0f), alpha = std::acos(cos_alpha);
  const float sin_alpha = std::sin(alpha), cos_c = dot(a, b);

  // Cut the triangle at a new corner on the edge a-c, so that the share u.x of its area is left.
  const float phi = u.x * solid_angle - alpha, s = std::sin(phi), t = std::cos(phi);
  const float p = t - cos_alpha, v = s + sin_alpha * cos_c;
  const float q = std::clamp(((v * t - p * s) * cos_alpha - v) / ((v * s + p * t) * sin_alpha), -1.0f, 1.0f);
  const float3 new_c = a * q + safe_normalize(c - a * dot(c, a)) * safe_sqrt(1 - q * q);

  // Then go along the arc between that corner and b.
  const float z = 1 - u.y * (1 - dot(new_c, b));
  return safe_normalize(b * z + safe_normalize(new_c - b * dot(new_c, b)) * safe_sqrt(1 - z * z), a);
}

// A point of the rectangle that begins at `corner`, relative to the viewer as the corner is (Ureña et al., "An
// Area-Preserving Parametrization for Spherical Rectangles", 2013).
inline float3 SampleSphericalRectangle(float3 corner, float3 edge_x, float3 edge_y, float2 u) {
  const float length_x = len(edge_x), length_y = len(edge_y);
  const float3 x = edge_x * (1 / length_x), y = edge_y * (1 / length_y);
  float3 z = cross(x, y);
  float z0 = dot(corner, z);
  if (z0 > 0) z = -z, z0 = -z0;
  const float x0 = dot(corner, x), y0 = dot(corner, y), x1 = x0 + length_x, y1 = y0 + length_y;

  // Normals of the planes through the viewer and each edge; only their z matters besides the angles between them.
  const auto normal_z = [z0](float offset) { return offset / std::sqrt(z0 * z0 + offset * offset); };
  const float n0 = -normal_z(y0), n1 = normal_z(x1), n2 = normal_z(y1), n3 = -normal_z(x0);
  const auto angle = [](float a, float b) { return std::acos(std::clamp(-a * b, -1.0f, 1.0f)); };
  const float k = 2 * kPi - angle(n2, n3) - angle(n3, n0);
  const float solid_angle = angle(n0, n1) + angle(n1, n2) - k;

  const float phi = u.x * solid_angle + k;
  const float f = (std::cos(phi) * n0 - n2) / std::sin(phi);
  const float cosine = std::clamp(std::copysign(1 / std::sqrt(f * f + n0 * n0), f), -1.0f, 1.0f);
  const float px = std::clamp(-(cosine * z0) / std::max(safe_sqrt(1 - cosine * cosine), 1e-7f), x0, x1);
  const float distance2 = px * px + z0 * z0;
  const float h0 = y0 / std::sqrt(distance2 + y0 * y0), h1 = y1 / std::sqrt(distance2 + y1 * y1);
  const float h = h0 + u.y * (h1 - h0);
  const float py = h * h < 1 - 1e-6f ? h * std::sqrt(distance2 / (1 - h * h)) : y1;
  return x * px + y * py + z * z0;
}

}  // namespace ccl
