#pragma once

#include <algorithm>
#include <limits>

#include "cgmath/Vector.h"

namespace cgmath {

// An axis-aligned box. A default one is empty: its minimum lies above its maximum, so that any point extends it.
struct Bounds3f {
  static constexpr float kInfinity = std::numeric_limits<float>::infinity();

  Point3f min{kInfinity, kInfinity, kInfinity};
  Point3f max{-kInfinity, -kInfinity, -kInfinity};

  friend constexpr bool operator==(const Bounds3f&, const Bounds3f&) = default;
};

constexpr bool IsEmpty(const Bounds3f& box) {
  return box.min.x > box.max.x || box.min.y > box.max.y || box.min.z > box.max.z;
}

constexpr void Extend(Bounds3f& box, const Point3f& p) {
  box.min = {std::min(box.min.x, p.x), std::min(box.min.y, p.y), std::min(box.min.z, p.z)};
  box.max = {std::max(box.max.x, p.x), std::max(box.max.y, p.y), std::max(box.max.z, p.z)};
}

}  // namespace cgmath
