#pragma once

#include "cgmath/Vector.h"

namespace cgmath {

// Where a camera stands and what it looks at.
struct LookAt {
  Point3f position;
  Point3f target;
  Vector3f up;

  friend constexpr bool operator==(const LookAt&, const LookAt&) = default;
};

}  // namespace cgmath
