#pragma once

#include <cmath>

#include "cgmath/Matrix3x3.h"
#include "cgmath/Vector.h"

namespace cgmath {

// Completes a unit vector to a right-handed orthonormal basis, whose third axis it is (Duff et al. 2017).
inline Matrix3x3 BasisAroundZ(const Vector3f& z) {
  const float sign = std::copysign(1.0f, z.z);
  const float a = -1 / (sign + z.z), b = z.x * z.y * a;
  return FromColumns({1 + sign * z.x * z.x * a, sign * b, -sign * z.x}, {b, sign + z.y * z.y * a, -z.y}, z);
}

}  // namespace cgmath
