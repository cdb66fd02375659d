/*
 * Converts between field of view and focal length for a sensor 36 mm wide: 90 degrees corresponds
 * to 18 mm.
 */
#include "world/scene/Lens.h"

#include <cmath>

#include "cgmath/Angle.h"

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

float ScaleFov(float fov_degrees, float factor) {
  // Scales the tangent, not the angle: 90 degrees by 0.5 gives about 53.
  return cgmath::RadiansToDegrees(2 * std::atan(factor * std::tan(cgmath::DegreesToRadians(fov_degrees) / 2)));
}

}  // namespace world
