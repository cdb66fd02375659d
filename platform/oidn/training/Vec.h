/*
 * Arithmetic on three floats, componentwise for colours and geometric for points and directions,
 * passed and returned by value.
 */
#pragma once

#include <algorithm>
#include <cmath>

namespace oidn::training {

// A point, a direction or a colour.
struct Vec {
  float x = 0, y = 0, z = 0;
};
inline Vec operator+(Vec a, Vec b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
inline Vec operator-(Vec a, Vec b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
inline Vec operator*(Vec a, Vec b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }
inline Vec operator*(Vec a, float b) { return {a.x * b, a.y * b, a.z * b}; }
inline float Dot(Vec a, Vec b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline Vec Cross(Vec a, Vec b) { return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x}; }
inline float Length(Vec a) { return std::sqrt(Dot(a, a)); }
// The floor on the length avoids a division by zero: a zero vector comes back as zero, not as NaN.
inline Vec Normalize(Vec a) { return a * (1 / std::max(Length(a), 1e-20f)); }
// t is not clamped, so values outside 0 to 1 extrapolate.
inline Vec Mix(Vec a, Vec b, float t) { return a * (1 - t) + b * t; }
inline float Luminance(Vec c) { return .2126f * c.x + .7152f * c.y + .0722f * c.z; }

}  // namespace oidn::training
