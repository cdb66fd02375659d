/*
 * Converts an affine transform to the render library's three rows of four, with the translation as
 * last column.
 */
#pragma once

#include "cgmath/Affine3d.h"
#include "util/types.h"

namespace engine {

inline ccl::Transform ToCcl(const cgmath::Affine3d& transform) {
  const cgmath::Matrix3x3& m = transform.m;
  const cgmath::Vector3f& t = transform.t;
  return {{m(0, 0), m(0, 1), m(0, 2), t.x}, {m(1, 0), m(1, 1), m(1, 2), t.y}, {m(2, 0), m(2, 1), m(2, 2), t.z}};
}

}  // namespace engine
