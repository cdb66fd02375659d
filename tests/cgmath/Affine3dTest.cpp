/*
 * Checks affine transforms by applying them to points, vectors and normals and comparing the
 * results with values worked out by hand. Exact comparison is used where the arithmetic is exact,
 * and ExpectNear where rotations or inverses round.
 */
#include "cgmath/Affine3d.h"

#include <gtest/gtest.h>

#include <numbers>

namespace cgmath {
namespace {

constexpr float kHalfTurn = std::numbers::pi_v<float>;

void ExpectNear(const Vector3f& actual, const Vector3f& expected) {
  EXPECT_LT(Length(actual - expected), 1e-5f) << actual.x << " " << actual.y << " " << actual.z;
}

TEST(Affine3d, AppliesTheInnerTransformFirst) {
  const Affine3d placed = Translation({1, 0, 0}) * Scaling({2, 2, 2});

  // (1, 1, 0) is doubled to (2, 2, 0) and then moved to (3, 2, 0); the other order would give (4,
  // 2, 0). The vector is not moved.
  EXPECT_EQ(TransformPoint(placed, {1, 1, 0}), (Point3f{3, 2, 0}));
  EXPECT_EQ(TransformVector(placed, {1, 1, 0}), (Vector3f{2, 2, 0}));
}

TEST(Affine3d, RotatesCounterClockwiseAboutTheAxis) {
  // The axis has length 2, which must not affect the angle.
  ExpectNear(TransformVector(Rotation({0, 0, 2}, kHalfTurn / 2), {1, 0, 0}), {0, 1, 0});
  ExpectNear(TransformVector(Rotation({1, 0, 0}, kHalfTurn / 2), {0, 1, 0}), {0, 0, 1});
  // Without a direction there is nothing to turn about.
  EXPECT_EQ(Rotation({0, 0, 0}, 1), kIdentityTransform);
}

TEST(Affine3d, TurnsTheUpAxisOntoAnyDirectionWithoutMirroring) {
  // Straight down, and almost straight down, the axis to turn about is hard to determine.
  for (const Vector3f direction : {Vector3f{1, 2, 3}, {0, 0, 1}, {0, 0, -1}, {-1, 0, 0}, {1e-4f, 0, -1}}) {
    const Affine3d turned = RotationFromZ(direction);

    ExpectNear(TransformVector(turned, {0, 0, 1}), Normalize(direction));
    // A mirroring matrix would have the determinant -1.
    EXPECT_NEAR(Determinant(turned.m), 1.0f, 1e-5f);
  }
}

TEST(Affine3d, InverseUndoesAndIsAbsentForFlattenedSpace) {
  const Affine3d placed = Translation({1, 2, 3}) * Rotation({1, 1, 0}, 1) * Scaling({2, -3, 0.5f});

  const auto inverse = Inverse(placed);

  ASSERT_TRUE(inverse);
  ExpectNear(ToVector(TransformPoint(*inverse, TransformPoint(placed, {4, 5, 6}))), {4, 5, 6});
  // A default transform is not the identity and can't be inverted.
  EXPECT_FALSE(Inverse(Affine3d{}));
  EXPECT_FALSE(Inverse(Scaling({1, 0, 1})));
}

TEST(Affine3d, NormalsStayPerpendicularUnderUnevenAndMirroringScale) {
  const Vector3f tangent{1, 1, 0};
  // Tripling y turns the tangent into (1, 3, 0), so the normal must lean the other way, along (3,
  // -1, 0).
  for (const Affine3d& transform :
       {Scaling({1, 3, 1}), Scaling({-2, 1, 1}), Rotation({1, 2, 3}, 2) * Scaling({1, 1, 5})}) {
    const Vector3f normal = ToVector(TransformNormal(transform, {1, -1, 0}));

    EXPECT_NEAR(Dot(normal, TransformVector(transform, tangent)), 0.0f, 1e-5f);
    EXPECT_NEAR(Length(normal), 1.0f, 1e-5f);
  }
  // Mirroring along x turns a normal along x around, and no other.
  ExpectNear(ToVector(TransformNormal(Scaling({-1, 1, 1}), {1, 0, 0})), {-1, 0, 0});
  ExpectNear(ToVector(TransformNormal(Scaling({-1, 1, 1}), {0, 1, 0})), {0, 1, 0});
}

}  // namespace
}  // namespace cgmath
