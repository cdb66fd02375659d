/*
 * Gives points, vectors and normals componentwise float arithmetic in which the type of a result
 * follows the geometry. The difference of two points is a vector and a point moved by a vector is
 * a point, while the sum of two points doesn't compile. Dot, Cross and the lengths take vectors
 * only, so points and normals pass through ToVector first.
 */
#pragma once

#include <cmath>

namespace cgmath {

struct Point2f {
  float x = 0.0f, y = 0.0f;

  // Compares exactly, without a tolerance, so results that differ only by rounding are unequal.
  friend constexpr bool operator==(const Point2f&, const Point2f&) = default;
};

// Points, vectors and normals are different types because an affine transform treats them differently.
struct Point3f {
  float x = 0.0f, y = 0.0f, z = 0.0f;

  friend constexpr bool operator==(const Point3f&, const Point3f&) = default;
};

struct Vector3f {
  float x = 0.0f, y = 0.0f, z = 0.0f;

  friend constexpr bool operator==(const Vector3f&, const Vector3f&) = default;
};

struct Normal3f {
  float x = 0.0f, y = 0.0f, z = 0.0f;

  friend constexpr bool operator==(const Normal3f&, const Normal3f&) = default;
};

constexpr Vector3f ToVector(const Point3f& p) { return {p.x, p.y, p.z}; }
constexpr Vector3f ToVector(const Normal3f& n) { return {n.x, n.y, n.z}; }

constexpr Vector3f operator-(const Vector3f& v) { return {-v.x, -v.y, -v.z}; }
constexpr Vector3f operator+(const Vector3f& a, const Vector3f& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
constexpr Vector3f operator-(const Vector3f& a, const Vector3f& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
constexpr Vector3f operator*(const Vector3f& v, float factor) { return {v.x * factor, v.y * factor, v.z * factor}; }
constexpr Vector3f operator*(float factor, const Vector3f& v) { return v * factor; }
constexpr Vector3f operator/(const Vector3f& v, float divisor) { return {v.x / divisor, v.y / divisor, v.z / divisor}; }

constexpr Vector3f operator-(const Point3f& a, const Point3f& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
constexpr Point3f operator+(const Point3f& p, const Vector3f& v) { return {p.x + v.x, p.y + v.y, p.z + v.z}; }
constexpr Point3f operator-(const Point3f& p, const Vector3f& v) { return {p.x - v.x, p.y - v.y, p.z - v.z}; }

constexpr float Dot(const Vector3f& a, const Vector3f& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }

// Right-handed and dependent on the order: (1, 0, 0) with (0, 1, 0) gives (0, 0, 1), and swapping
// them gives (0, 0, -1).
constexpr Vector3f Cross(const Vector3f& a, const Vector3f& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

constexpr float LengthSquared(const Vector3f& v) { return Dot(v, v); }
inline float Length(const Vector3f& v) { return std::sqrt(LengthSquared(v)); }

// A zero vector has no direction and stays zero.
inline Vector3f Normalize(const Vector3f& v) {
  // Components can be so small that their squares round to zero, as with 1e-23; such a vector
  // counts as zero too.
  const float length = Length(v);
  return length > 0.0f ? v / length : Vector3f{};
}

inline Normal3f Normalize(const Normal3f& n) {
  const Vector3f v = Normalize(ToVector(n));
  return {v.x, v.y, v.z};
}

}  // namespace cgmath
