#pragma once

#include "world/Fields.h"
#include "world/scene/Camera.h"

namespace world {

template <>
inline constexpr auto kFields<Camera> = std::to_array<Field<Camera>>({
    {&Camera::perspective_horizontal_fov_deg, "fov", {1, 180}, Unit::kDegrees},
    {&Camera::perspective_enable_dof, "depth_of_field"},
    {&Camera::perspective_auto_focus, "auto_focus"},
    {&Camera::perspective_focal_distance, "focus_distance", {0.01, 10000}, Unit::kMetres},
    {&Camera::near_clip_depth, "near_clip_depth", {0, 10000}, Unit::kMetres},
});

// Settings that are no member of their own.
inline constexpr Range kResolutionRange{100, 16384};  // pixels, of width and height
inline constexpr Range kFocalLengthRange{1, 1000};    // millimetres, on a full-frame sensor
inline constexpr Range kBlurrinessRange{0.1, 100};    // a multiple of the lens radius

}  // namespace world
