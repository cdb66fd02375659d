#pragma once

#include "SketchUpAPI/sketchup.h"
#include "cgmath/Affine3d.h"

namespace api {

inline constexpr double kMetresPerInch = 0.0254;

inline float ToMetres(double inches) { return static_cast<float>(inches * kMetresPerInch); }
inline cgmath::Point3f ToMetres(const SUPoint3D& p) { return {ToMetres(p.x), ToMetres(p.y), ToMetres(p.z)}; }

// Anything with an x, a y and a z in single precision.
template <class To>
To Narrow(const auto& from) {
  return {static_cast<float>(from.x), static_cast<float>(from.y), static_cast<float>(from.z)};
}

// The host's matrices lie column by column and count inches, ours row by row and metres. The last number divides the
// others: older models have an even scale there.
inline cgmath::Affine3d ToAffine(const SUTransformation& transform) {
  const double* m = transform.values;
  const double divisor = m[15] != 0 ? m[15] : 1;
  cgmath::Affine3d result{.t = {ToMetres(m[12] / divisor), ToMetres(m[13] / divisor), ToMetres(m[14] / divisor)}};
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) {
      result.m(row, column) = static_cast<float>(m[4 * column + row] / divisor);
    }
  }
  return result;
}

}  // namespace api
