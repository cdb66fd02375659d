#pragma once

#include "util/math.h"

namespace ccl {

// How a transform turns the normals of what it places, up to their length. Mirroring keeps the outside outside.
inline float3 PlaceNormal(const Transform& t, float3 normal) {
  const float3 x = transform_column(t, 0), y = transform_column(t, 1), z = transform_column(t, 2), yz = cross(y, z);
  const float3 placed = yz * normal.x + cross(z, x) * normal.y + cross(x, y) * normal.z;
  return dot(x, yz) < 0 ? -placed : placed;
}

}  // namespace ccl
