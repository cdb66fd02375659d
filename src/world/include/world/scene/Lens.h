#pragma once

// Angles of view, in degrees.
namespace world {

// Between a horizontal field of view and the focal length that gives it on a full-frame sensor.
float FovToFocalLength(float fov_degrees);
float FocalLengthToFov(float focal_length_mm);

// The field of view across `factor` times the width or height that `fov_degrees` spans.
float ScaleFov(float fov_degrees, float factor);

}  // namespace world
