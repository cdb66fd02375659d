#pragma once

#include <cstdint>
#include <string>

#include "cgmath/LookAt.h"
#include "cgmath/Size.h"

namespace world {

struct Camera;

enum class SketchUpCameraType : std::uint32_t { kOrthographic = 0, kPerspective = 1, kTwoPointPerspective = 2 };

std::string ToString(SketchUpCameraType type);

// The host's camera. Eye and target are in metres.
struct SketchUpCamera {
  SketchUpCameraType type = SketchUpCameraType::kPerspective;
  cgmath::LookAt look_at;
  float fov = 45.0f;           // degrees
  bool fov_is_height = false;  // the field of view is the vertical one
  float ortho_height = 1.0f;   // inches
  float scale_2d = 1.0f;
};

// Context value: the host's current view.
struct SketchUpView {
  SketchUpCamera camera;
  float viewport_width = 0.0f;
  float viewport_height = 0.0f;
};

// The host reports no size for a view that it hasn't shown yet.
cgmath::Size<float> SanitizeSketchUpViewport(cgmath::Size<float> viewport);

// Moves the camera to the host's view. Values that the user overrides stay.
void ApplySketchUpView(Camera& camera, const SketchUpView& view);

}  // namespace world
