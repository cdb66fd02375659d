/*
 * Provides a 3x3 matrix of floats with the products, determinant and related functions that
 * transforms need, all usable at compile time. The element operators and FromColumns know the
 * order of storage; the other functions build on them. Since vectors are multiplied from the
 * right, a * b applies b first.
 */
#pragma once

#include <array>

#include "cgmath/Vector.h"

namespace cgmath {

// Row-major; applied to column vectors.
struct Matrix3x3 {
  // A default matrix is all zero, not the identity.
  std::array<float, 9> values{};

  // Row 1, column 2 is element 5. Indices must be 0 to 2, as nothing checks them.
  constexpr float operator()(int row, int column) const { return values[row * 3 + column]; }
  constexpr float& operator()(int row, int column) { return values[row * 3 + column]; }

  friend constexpr bool operator==(const Matrix3x3&, const Matrix3x3&) = default;
};

inline constexpr Matrix3x3 kIdentity3x3{{1, 0, 0, 0, 1, 0, 0, 0, 1}};

constexpr Vector3f operator*(const Matrix3x3& m, const Vector3f& v) {
  return {m(0, 0) * v.x + m(0, 1) * v.y + m(0, 2) * v.z, m(1, 0) * v.x + m(1, 1) * v.y + m(1, 2) * v.z,
          m(2, 0) * v.x + m(2, 1) * v.y + m(2, 2) * v.z};
}

constexpr Matrix3x3 operator*(const Matrix3x3& a, const Matrix3x3& b) {
  Matrix3x3 product;
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) {
      product(row, column) = a(row, 0) * b(0, column) + a(row, 1) * b(1, column) + a(row, 2) * b(2, column);
    }
  }
  return product;
}

constexpr Vector3f Column(const Matrix3x3& m, int column) { return {m(0, column), m(1, column), m(2, column)}; }

constexpr Matrix3x3 FromColumns(const Vector3f& x, const Vector3f& y, const Vector3f& z) {
  // The arguments are columns but storage goes by rows, so the first three values are the x of
  // each.
  return {{x.x, y.x, z.x, x.y, y.y, z.y, x.z, y.z, z.z}};
}

constexpr Matrix3x3 Transpose(const Matrix3x3& m) {
  // Passes the rows as columns.
  return FromColumns({m(0, 0), m(0, 1), m(0, 2)}, {m(1, 0), m(1, 1), m(1, 2)}, {m(2, 0), m(2, 1), m(2, 2)});
}

// Zero when the columns lie in one plane, negative when the matrix mirrors.
constexpr float Determinant(const Matrix3x3& m) { return Dot(Column(m, 0), Cross(Column(m, 1), Column(m, 2))); }

// The inverse transpose times the determinant. It turns normals correctly, up to their length,
// where an inverse may not exist.
constexpr Matrix3x3 Cofactors(const Matrix3x3& m) {
  // Scaling by 2, 3 and 4 gives the diagonal 12, 8, 6, which is the determinant 24 times 1/2, 1/3
  // and 1/4.
  const Vector3f x = Column(m, 0), y = Column(m, 1), z = Column(m, 2);
  return FromColumns(Cross(y, z), Cross(z, x), Cross(x, y));
}

}  // namespace cgmath
