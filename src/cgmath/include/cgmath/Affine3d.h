#pragma once

#include <optional>

#include "cgmath/Matrix3x3.h"
#include "cgmath/Vector.h"

namespace cgmath {

// Twelve floats: the linear part row by row, then the translation. A point p maps to m * p + t.
// A default one is all zero, not the identity.
struct Affine3d {
  Matrix3x3 m;
  Vector3f t;

  friend constexpr bool operator==(const Affine3d&, const Affine3d&) = default;
};

inline constexpr Affine3d kIdentityTransform{kIdentity3x3, {}};

// Applies `inner` first: the placement of a child in its parent's space is parent * child.
constexpr Affine3d operator*(const Affine3d& outer, const Affine3d& inner) {
  return {outer.m * inner.m, outer.m * inner.t + outer.t};
}

constexpr Point3f TransformPoint(const Affine3d& transform, const Point3f& p) {
  const Vector3f result = transform.m * ToVector(p) + transform.t;
  return {result.x, result.y, result.z};
}

constexpr Vector3f TransformVector(const Affine3d& transform, const Vector3f& v) { return transform.m * v; }

// Keeps the normal perpendicular to its surface under any scale, mirroring included, and returns it with length 1.
Normal3f TransformNormal(const Affine3d& transform, const Normal3f& n);

// Empty when the transform flattens space or is not finite.
std::optional<Affine3d> Inverse(const Affine3d& transform);

constexpr Affine3d Translation(const Vector3f& offset) { return {kIdentity3x3, offset}; }
constexpr Affine3d Scaling(const Vector3f& factors) {
  return {{{factors.x, 0, 0, 0, factors.y, 0, 0, 0, factors.z}}, {}};
}

// Turns counter-clockwise when the axis points at the viewer. A zero axis gives the identity.
Affine3d Rotation(const Vector3f& axis, float radians);

// The least turn that brings +Z onto `direction`: places lights and instances that have an up axis only.
// A zero direction gives the identity.
Affine3d RotationFromZ(const Vector3f& direction);

// A transform that is kept with its inverse, because it is applied both ways to much geometry.
struct Transform3d {
  Affine3d transform = kIdentityTransform;
  Affine3d inverse = kIdentityTransform;

  friend constexpr bool operator==(const Transform3d&, const Transform3d&) = default;
};

}  // namespace cgmath
