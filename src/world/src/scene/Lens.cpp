#include "world/scene/Lens.h"

#include <cmath>

#include "cgmath/Angle.h"
#include "world/scene/Camera.h"

namespace world {

namespace {

constexpr float kSensorWidthMm = 36.0f;

}  // namespace

float FovToFocalLength(float fov_degrees) {
  return kSensorWidthMm / (2 * std::tan(cgmath::DegreesToRadians(fov_degrees) / 2));
}

float FocalLengthToFov(float focal_length_mm) {
  return cgmath::RadiansToDegrees(2 * std::atan(kSensorWidthMm / (2 * focal_length_mm)));
}

cgmath::Vector3f GetViewDirection(const cgmath::LookAt& look_at) {
  const cgmath::Vector3f direction = Normalize(look_at.target - look_at.position);
  return direction == cgmath::Vector3f{} ? cgmath::Vector3f{0, 1, 0} : direction;
}

float GetViewDistance(const Camera& camera, const cgmath::Point3f& point) {
  const cgmath::Vector3f to_point = point - camera.look_at.position;
  if (camera.projection_type == ProjectionType::kPanoramic) return Length(to_point);
  return Dot(to_point, GetViewDirection(camera.look_at));
}

}  // namespace world
