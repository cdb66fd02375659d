/*
 * Applies and combines affine transforms kept as flat lists: nine numbers of a matrix row by row,
 * three of a translation and a divisor. Shorter lists are allowed and leave points or normals as
 * they are. transform_point does not look at the divisor; apply_divisor works it into the other
 * numbers beforehand.
 */
#include "openskp/Transform.h"

namespace openskp {
namespace {

// Index 3 gives the translation, elements 9 to 11.
Point row(const Transform& t, int index) { return {t[3 * index], t[3 * index + 1], t[3 * index + 2]}; }

Point transform_direction(const Transform& t, const Point& p) {
  return {dot(row(t, 0), p), dot(row(t, 1), p), dot(row(t, 2), p)};
}

}  // namespace

Transform apply_divisor(const Transform& transform) {
  Transform result = {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1};
  if (transform.size() < 12) return result;
  // A missing or zero divisor counts as 1. With 2, a translation of 10 becomes 5, and the divisor
  // of the result stays 1.
  const double divisor = transform.size() > 12 && transform[12] != 0 ? transform[12] : 1;
  for (int i = 0; i < 12; ++i) result[i] = transform[i] / divisor;
  return result;
}

// The child acts first. If the parent doubles and then moves x by 1, and the child moves x by 3,
// the result moves it by 2 * 3 + 1 = 7.
Transform compose_transforms(const Transform& parent, const Transform& child) {
  if (parent.empty()) return child;
  if (child.empty()) return parent;
  const auto at = [](const Transform& t, std::size_t i) { return i < t.size() ? t[i] : i == 12 ? 1.0 : 0.0; };

  Transform result(13);
  for (int r = 0; r < 3; ++r) {
    for (int k = 0; k < 3; ++k) {
      for (int c = 0; c < 3; ++c) result[3 * r + c] += at(parent, 3 * r + k) * at(child, 3 * k + c);
      result[9 + r] += at(parent, 3 * r + k) * at(child, 9 + k);
    }
    result[9 + r] += at(parent, 9 + r);
  }
  result[12] = at(parent, 12) * at(child, 12);
  return result;
}

Point transform_point(const Transform& transform, const Point& point) {
  return transform.size() < 12 ? point : transform_direction(transform, point) + row(transform, 3);
}

Point transform_normal(const Transform& transform, const Point& normal) {
  if (transform.size() < 9) return normal;
  const double determinant = transform_determinant(transform);
  // A transform that flattens space has no inverse, so the plain matrix has to do.
  if (determinant == 0) return transform_direction(transform, normal);

  // The cofactors: the inverse transpose times the determinant.
  const Point a = row(transform, 0), b = row(transform, 1), c = row(transform, 2);
  const Point result{dot(cross(b, c), normal), dot(cross(c, a), normal), dot(cross(a, b), normal)};
  // A negative determinant would turn the normal round, and the sign undoes that. The length is
  // not kept: doubling all axes makes a unit normal 4 long.
  return result * (determinant < 0 ? -1 : 1);
}

double transform_determinant(const Transform& transform) {
  return transform.size() < 9 ? 1 : dot(row(transform, 0), cross(row(transform, 1), row(transform, 2)));
}

}  // namespace openskp
