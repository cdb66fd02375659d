/*
 * Provides the vector and matrix arithmetic for placing geometry, and reads transforms and points
 * from an object's flat number lists. Matrices hold four columns of four values, the last column
 * being the translation. Products apply the right factor first, which lets callers chain
 * placements from the outside in.
 */
#include "Space.h"

#include <algorithm>
#include <cmath>

namespace sketchup {
namespace {

SUVector3D Column(const SUTransformation& transform, int column) {
  // Column 3 starts at values[12]. The fourth entry of each column is dropped, so transforms are
  // taken to be affine.
  const double* values = transform.values + 4 * column;
  return {values[0], values[1], values[2]};
}

}  // namespace

SUVector3D Cross(const SUVector3D& a, const SUVector3D& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

SUVector3D Normalize(const SUVector3D& v) {
  const double length = std::sqrt(Dot(v, v));
  // Leaves a zero vector alone, as dividing by its length would give NaN.
  return length > 0 ? v * (1 / length) : v;
}

SUTransformation operator*(const SUTransformation& outer, const SUTransformation& inner) {
  SUTransformation product{};
  for (int column = 0; column < 4; ++column) {
    for (int row = 0; row < 4; ++row) {
      for (int i = 0; i < 4; ++i)
        product.values[4 * column + row] += outer.values[4 * i + row] * inner.values[4 * column + i];
    }
  }
  return product;
}

SUVector3D TransformPoint(const SUTransformation& transform, const SUVector3D& point) {
  return Column(transform, 0) * point.x + Column(transform, 1) * point.y + Column(transform, 2) * point.z +
         Column(transform, 3);
}

// By the inverse transpose, which is the cofactors over the determinant.
SUVector3D TransformNormal(const SUTransformation& transform, const SUVector3D& normal) {
  const SUVector3D x = Column(transform, 0), y = Column(transform, 1), z = Column(transform, 2);
  const double determinant = Dot(x, Cross(y, z));
  // Multiplying by the determinant has the same sign as dividing, and the length is normalized
  // away, so a flat transform causes no division by zero. Mirroring x gives Cross(x, y) = (0, 0,
  // -1) and a determinant of -1, so the normal (0, 0, 1) stays as it is.
  return Normalize((Cross(y, z) * normal.x + Cross(z, x) * normal.y + Cross(x, y) * normal.z) * determinant);
}

SUTransformation GetTransform(const Object& object, std::string_view name) {
  SUTransformation transform = kIdentity;
  // A list of any other length also leaves the identity, which keeps the copy within the 16
  // values.
  if (const Numbers& numbers = object.GetOrEmpty<Numbers>(name); numbers.size() == 16)
    std::ranges::copy(numbers, transform.values);
  return transform;
}

SUTransformation GetEditTransform() {
  const Object* model = GetApplication().active_model;
  return model ? GetTransform(*model, "edit_transform") : kIdentity;
}

std::vector<SUVector3D> GetPoints(const Object& face) {
  const Numbers& numbers = face.GetOrEmpty<Numbers>("points");
  std::vector<SUVector3D> points;
  // Adding to i rather than subtracting from size() avoids unsigned wraparound for an empty list.
  // Leftover numbers are ignored: 7 numbers give 2 points.
  for (size_t i = 0; i + 2 < numbers.size(); i += 3) points.push_back({numbers[i], numbers[i + 1], numbers[i + 2]});
  return points;
}

}  // namespace sketchup
