#include "cgmath/Affine3d.h"

#include <cmath>

namespace cgmath {

Normal3f TransformNormal(const Affine3d& transform, const Normal3f& n) {
  // The cofactors differ from the inverse transpose by the determinant: only its sign matters once normalised.
  const float sign = Determinant(transform.m) < 0.0f ? -1.0f : 1.0f;
  const Vector3f turned = Normalize(Cofactors(transform.m) * ToVector(n) * sign);
  return {turned.x, turned.y, turned.z};
}

std::optional<Affine3d> Inverse(const Affine3d& transform) {
  const float determinant = Determinant(transform.m);
  if (determinant == 0.0f || !std::isfinite(1.0f / determinant)) return std::nullopt;

  Matrix3x3 m = Transpose(Cofactors(transform.m));
  for (float& value : m.values) value /= determinant;
  return Affine3d{m, -(m * transform.t)};
}

Affine3d Rotation(const Vector3f& axis, float radians) {
  const Vector3f a = Normalize(axis);
  if (a == Vector3f{}) return kIdentityTransform;

  // Rodrigues' rotation formula.
  const float c = std::cos(radians), s = std::sin(radians), k = 1.0f - c;
  return {
      {{a.x * a.x * k + c, a.x * a.y * k - a.z * s, a.x * a.z * k + a.y * s, a.y * a.x * k + a.z * s, a.y * a.y * k + c,
        a.y * a.z * k - a.x * s, a.z * a.x * k - a.y * s, a.z * a.y * k + a.x * s, a.z * a.z * k + c}},
      {}};
}

Affine3d RotationFromZ(const Vector3f& direction) {
  const Vector3f d = Normalize(direction);
  if (d == Vector3f{}) return kIdentityTransform;

  constexpr Vector3f kZ{0, 0, 1};
  const Vector3f axis = Cross(kZ, d);
  // Straight down has no single least turn: any axis in the plane serves.
  if (LengthSquared(axis) < 1e-12f) return d.z > 0.0f ? kIdentityTransform : Scaling({1, -1, -1});
  return Rotation(axis, std::atan2(Length(axis), d.z));
}

}  // namespace cgmath
