#pragma once

#include "cgmath/LookAt.h"

namespace world {

struct Camera;

// Between a horizontal field of view and the focal length that gives it on a full-frame sensor.
float FovToFocalLength(float fov_degrees);
float FocalLengthToFov(float focal_length_mm);

// The unit vector along the view axis. A camera that looks at its own position looks north.
cgmath::Vector3f GetViewDirection(const cgmath::LookAt& look_at);

// How far away the renderer takes a point to be, for focus and clipping: along the view axis, or along the ray in a
// panorama.
float GetViewDistance(const Camera& camera, const cgmath::Point3f& point);

}  // namespace world
