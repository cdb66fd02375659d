#include "assimp/ObjectSpace.h"

#include <algorithm>
#include <cmath>

namespace importer {
namespace {

// The length in the world of a metre along an axis of the file; 1 where it is off by rounding only, or nothing is left.
float GetScale(const cgmath::Vector3f& axis) {
  const float length = cgmath::Length(axis);
  return length > 0 && std::isfinite(length) && std::abs(length - 1) > 1e-4f ? length : 1;
}

// The quarter turns that bring the axis of the file which points up, or nearest to it, onto z.
cgmath::Matrix3x3 GetTurnUpwards(const cgmath::Vector3f& heights) {
  constexpr float kTilt = 0.999f;  // an axis that leans as much as z doesn't replace it
  const float x = std::abs(heights.x) * kTilt, y = std::abs(heights.y) * kTilt, z = std::abs(heights.z);
  if (y > x && y > z)
    return heights.y > 0 ? cgmath::Matrix3x3{{1, 0, 0, 0, 0, -1, 0, 1, 0}}  //
                         : cgmath::Matrix3x3{{1, 0, 0, 0, 0, 1, 0, -1, 0}};
  if (x > z)
    return heights.x > 0 ? cgmath::Matrix3x3{{0, 0, -1, 0, 1, 0, 1, 0, 0}}
                         : cgmath::Matrix3x3{{0, 0, 1, 0, 1, 0, -1, 0, 0}};
  return heights.z < 0 ? cgmath::Matrix3x3{{1, 0, 0, 0, -1, 0, 0, 0, -1}} : cgmath::kIdentity3x3;
}

}  // namespace

cgmath::Transform3d GetObjectSpace(std::vector<cgmath::Matrix3x3> placements) {
  if (placements.empty()) return {};
  const auto middle = placements.begin() + static_cast<std::ptrdiff_t>(placements.size() / 2);
  std::ranges::nth_element(placements, middle, {},
                           [](const cgmath::Matrix3x3& m) { return std::abs(cgmath::Determinant(m)); });

  const cgmath::Vector3f x = Column(*middle, 0), y = Column(*middle, 1), z = Column(*middle, 2);
  const cgmath::Vector3f scale{GetScale(x), GetScale(y), GetScale(z)};
  const cgmath::Matrix3x3 turn = GetTurnUpwards({x.z / scale.x, y.z / scale.y, z.z / scale.z});
  return {cgmath::Affine3d{turn, {}} * cgmath::Scaling(scale),
          cgmath::Scaling({1 / scale.x, 1 / scale.y, 1 / scale.z}) * cgmath::Affine3d{cgmath::Transpose(turn), {}}};
}

}  // namespace importer
