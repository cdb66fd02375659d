/*
 * Calculates with the plain vectors and transforms of util/types.h; operators on two vectors work
 * component by component. The functions are inline and keep no state. Points go through
 * transform_point, which adds the translation, directions through transform_direction, which
 * leaves it out, and normals through transform_direction_transposed with a matrix from
 * transform_inverse.
 */
#pragma once

#include <algorithm>
#include <cmath>

#include "util/types.h"

namespace ccl {

inline constexpr float kPi = 3.14159265358979f;

inline float3 operator+(float3 a, float3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
inline float3 operator-(float3 a, float3 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
inline float3 operator*(float3 a, float3 b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }
inline float3 operator/(float3 a, float3 b) { return {a.x / b.x, a.y / b.y, a.z / b.z}; }
inline float3 operator*(float3 a, float s) { return {a.x * s, a.y * s, a.z * s}; }
inline float3 operator*(float s, float3 a) { return a * s; }
// One division and three multiplications; the last bit can differ from dividing each component.
inline float3 operator/(float3 a, float s) { return a * (1.0f / s); }
inline float3 operator-(float3 a) { return {-a.x, -a.y, -a.z}; }
inline float3& operator+=(float3& a, float3 b) { return a = a + b; }
inline float3& operator-=(float3& a, float3 b) { return a = a - b; }
inline float3& operator*=(float3& a, float3 b) { return a = a * b; }
inline float3& operator*=(float3& a, float s) { return a = a * s; }

inline float2 operator+(float2 a, float2 b) { return {a.x + b.x, a.y + b.y}; }
inline float2 operator-(float2 a, float2 b) { return {a.x - b.x, a.y - b.y}; }
inline float2 operator*(float2 a, float s) { return {a.x * s, a.y * s}; }

// NaN passes through: both comparisons with it are false, so max and min return their first
// argument.
inline float saturate(float value) { return std::min(std::max(value, 0.0f), 1.0f); }
// t isn't clamped: mix(2, 6, 0.25) is 3, and t = 1.5 goes on to 8.
inline float mix(float a, float b, float t) { return a + (b - a) * t; }
inline float3 mix(float3 a, float3 b, float t) { return a + (b - a) * t; }
inline float sqr(float value) { return value * value; }
inline float safe_sqrt(float value) { return std::sqrt(std::max(value, 0.0f)); }

inline float dot(float3 a, float3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline float3 cross(float3 a, float3 b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline float len_squared(float3 a) { return dot(a, a); }
inline float len(float3 a) { return std::sqrt(dot(a, a)); }
// The vector must not be zero: 0 times the infinite reciprocal gives NaN. Use safe_normalize where
// that can happen.
inline float3 normalize(float3 a) { return a * (1.0f / len(a)); }

// Zero and vectors that are not finite give the fallback.
inline float3 safe_normalize(float3 a, float3 fallback = {0, 0, 0}) {
  const float length = len(a);
  // NaN fails both comparisons and so gives the fallback. The squares in len overflow from a
  // length of about 1.8e19, so such vectors count as infinite and give it too.
  return length > 1e-20f && length < 1e30f ? a * (1.0f / length) : fallback;
}

inline float3 min(float3 a, float3 b) { return {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)}; }
inline float3 max(float3 a, float3 b) { return {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)}; }
inline float reduce_add(float3 a) { return a.x + a.y + a.z; }
inline float average(float3 a) { return reduce_add(a) * (1.0f / 3); }
inline float reduce_max(float3 a) { return std::max(a.x, std::max(a.y, a.z)); }
// Negative zero counts as zero, NaN doesn't. The single & compares all three without a branch.
inline bool is_zero(float3 a) { return (a.x == 0) & (a.y == 0) & (a.z == 0); }
inline bool is_finite(float3 a) { return std::isfinite(a.x) && std::isfinite(a.y) && std::isfinite(a.z); }

// Relative luminance of linear colours with the primaries of sRGB.
inline float luminance(float3 rgb) { return 0.2126f * rgb.x + 0.7152f * rgb.y + 0.0722f * rgb.z; }

inline float3 transform_direction(const Transform& t, float3 v) {
  return {t.x.x * v.x + t.x.y * v.y + t.x.z * v.z, t.y.x * v.x + t.y.y * v.y + t.y.z * v.z,
          t.z.x * v.x + t.z.y * v.y + t.z.z * v.z};
}
inline float3 transform_point(const Transform& t, float3 p) {
  return transform_direction(t, p) + float3{t.x.w, t.y.w, t.z.w};
}
// With the inverse of a transform this carries normals along the transform.
inline float3 transform_direction_transposed(const Transform& t, float3 v) {
  return {t.x.x * v.x + t.y.x * v.y + t.z.x * v.z, t.x.y * v.x + t.y.y * v.y + t.z.y * v.z,
          t.x.z * v.x + t.y.z * v.y + t.z.z * v.z};
}
// Columns 0 to 2 are the images of the axes, 3 is the translation. The index isn't checked.
inline float3 transform_column(const Transform& t, int column) {
  const float* x = &t.x.x;
  const float* y = &t.y.x;
  const float* z = &t.z.x;
  return {x[column], y[column], z[column]};
}
inline Transform transform_from_columns(float3 x, float3 y, float3 z, float3 translation) {
  return {{x.x, y.x, z.x, translation.x}, {x.y, y.y, z.y, translation.y}, {x.z, y.z, z.z, translation.z}};
}

// A transform that flattens space has no inverse: it gives all zeros.
inline Transform transform_inverse(const Transform& t) {
  // The rows of the inverse are the cross products of the columns, divided by the determinant.
  // Doubling x and then moving by 6 gives bc = (1, 0, 0), determinant 2 and the first row (0.5, 0,
  // 0, -3), which takes 8 back to 1.
  const float3 a = transform_column(t, 0), b = transform_column(t, 1), c = transform_column(t, 2);
  const float3 bc = cross(b, c), ca = cross(c, a), ab = cross(a, b);
  const float determinant = dot(a, bc);
  // A tiny determinant can differ from 0 and still have an infinite reciprocal, hence the second
  // test.
  const float scale = determinant != 0 && std::isfinite(1.0f / determinant) ? 1.0f / determinant : 0.0f;
  const float3 rows[3] = {bc * scale, ca * scale, ab * scale};
  const float3 translation = transform_column(t, 3);
  // Undoing p' = M p + t means M^-1 p' - M^-1 t, so the new translation is the old one through the
  // inverse rows, negated.
  return {{rows[0].x, rows[0].y, rows[0].z, -dot(rows[0], translation)},
          {rows[1].x, rows[1].y, rows[1].z, -dot(rows[1], translation)},
          {rows[2].x, rows[2].y, rows[2].z, -dot(rows[2], translation)}};
}

}  // namespace ccl
