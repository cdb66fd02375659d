#pragma once

#include <array>

#include "cgmath/Bounds.h"

namespace cgmath {

// Bit 0 of a corner's number chooses its x, bit 1 its y and bit 2 its z.
constexpr std::array<Point3f, 8> GetCorners(const Bounds3f& box) {
  std::array<Point3f, 8> corners;
  for (int i = 0; i < 8; ++i) {
    corners[i] = {i & 1 ? box.max.x : box.min.x, i & 2 ? box.max.y : box.min.y, i & 4 ? box.max.z : box.min.z};
  }
  return corners;
}

}  // namespace cgmath
