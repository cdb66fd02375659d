/*
 * Adds vector and matrix arithmetic to the scene types, and builds inverse, rotation and camera
 * transforms from it. A linear3f holds the images of the three axes as columns, and an affine3f
 * adds a shift p after that. Products act from right to left, so a * b applies b first.
 */
#pragma once

#include <cmath>

#include "pbrtParser/Scene.h"

namespace pbrt {

inline vec3f operator+(vec3f a, vec3f b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
inline vec3f operator-(vec3f a, vec3f b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
inline vec3f operator*(float s, vec3f v) { return {s * v.x, s * v.y, s * v.z}; }
inline float Dot(vec3f a, vec3f b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline vec3f Cross(vec3f a, vec3f b) { return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x}; }

// A vector of length zero stays as it is.
inline vec3f Normalized(vec3f v) {
  const float length = std::sqrt(Dot(v, v));
  return length > 0 ? (1 / length) * v : v;
}

inline vec3f operator*(const linear3f& m, vec3f v) { return v.x * m.vx + v.y * m.vy + v.z * m.vz; }
inline vec3f operator*(const affine3f& m, vec3f point) { return m.l * point + m.p; }
inline affine3f operator*(const affine3f& a, const affine3f& b) {
  return {{a.l * b.l.vx, a.l * b.l.vy, a.l * b.l.vz}, a * b.p};
}

inline float Determinant(const linear3f& m) { return Dot(m.vx, Cross(m.vy, m.vz)); }

// The transposed inverse times the determinant: turns normals and exists for every matrix.
inline linear3f Cofactors(const linear3f& m) { return {Cross(m.vy, m.vz), Cross(m.vz, m.vx), Cross(m.vx, m.vy)}; }

// A matrix without an inverse gives the identity.
inline affine3f Inverse(const affine3f& m) {
  const float determinant = Determinant(m.l);
  if (determinant == 0 || !std::isfinite(determinant)) return {};
  const linear3f c = Cofactors(m.l);
  const float s = 1 / determinant;
  // Transposes the cofactors and divides them by the determinant. Scaling by 2 has cofactors of 4
  // and a determinant of 8, which gives 0.5.
  const linear3f inverse{s * vec3f{c.vx.x, c.vy.x, c.vz.x}, s * vec3f{c.vx.y, c.vy.y, c.vz.y},
                         s * vec3f{c.vx.z, c.vy.z, c.vz.z}};
  // Undoes the shift as well: scaling by 2 with p = (4, 0, 0) gets the new p (-2, 0, 0).
  return {inverse, -1.0f * (inverse * m.p)};
}

inline affine3f Rotation(float degrees, vec3f axis) {
  const vec3f a = Normalized(axis);
  const float radians = degrees * 0.017453292f, s = std::sin(radians), c = std::cos(radians);
  // Rodrigues' rotation formula, which needs an axis of length 1. Turning (1, 0, 0) by 90 degrees
  // about z gives about (0, 1, 0), from the Cross term.
  const auto turn = [&](vec3f v) { return c * v + s * Cross(a, v) + ((1 - c) * Dot(a, v)) * a; };
  return {{turn({1, 0, 0}), turn({0, 1, 0}), turn({0, 0, 1})}, {}};
}

// World to camera, the camera looking along +z.
inline affine3f LookAt(vec3f eye, vec3f target, vec3f up) {
  const vec3f direction = Normalized(target - eye);
  const vec3f right = Normalized(Cross(Normalized(up), direction));
  // The columns are the camera's axes in the world, so this is camera to world until it is
  // inverted. Where eye equals target, direction and right are zero, and Inverse gives the
  // identity.
  return Inverse({{right, Cross(direction, right), direction}, eye});
}

}  // namespace pbrt
