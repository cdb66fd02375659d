/*
 * Carries a SketchUp view over to a Camera, leaving alone the field of view and the orthographic
 * height where the camera overrides them. A field of view given for the height is first converted
 * to a horizontal one with the viewport's aspect ratio.
 */
#include "world/sketchup/SketchUpView.h"

#include "world/scene/Camera.h"
#include "world/scene/Lens.h"

namespace world {

namespace {

constexpr float kMetresPerInch = 0.0254f;

float GetHorizontalFovDegrees(const SketchUpView& view) {
  if (!view.camera.fov_is_height) return view.camera.fov;

  const cgmath::Size<float> viewport = SanitizeSketchUpViewport({view.viewport_width, view.viewport_height});
  // With the fallback viewport the ratio is 1000 / 400 = 2.5.
  return ScaleFov(view.camera.fov, viewport.width / viewport.height);
}

}  // namespace

std::string ToString(SketchUpCameraType type) {
  switch (type) {
    case SketchUpCameraType::kOrthographic:
      return "Orthographic";
    case SketchUpCameraType::kPerspective:
      return "Perspective";
    case SketchUpCameraType::kTwoPointPerspective:
      return "Two-Point Perspective";
  }
  return {};
}

// Each side falls back on its own if it is zero, negative or NaN, so dividing by the height is
// always possible.
cgmath::Size<float> SanitizeSketchUpViewport(cgmath::Size<float> viewport) {
  return {viewport.width > 0.0f ? viewport.width : 1000.0f, viewport.height > 0.0f ? viewport.height : 400.0f};
}

void ApplySketchUpView(Camera& camera, const SketchUpView& view) {
  camera.look_at = view.camera.look_at;
  if (!camera.perspective_override_fov) camera.perspective_horizontal_fov_deg = GetHorizontalFovDegrees(view);
  if (!camera.ortho_override_height) camera.ortho_height = view.camera.ortho_height * kMetresPerInch;
  // Two-point perspective becomes plain perspective here.
  camera.projection_type = view.camera.type == SketchUpCameraType::kOrthographic ? ProjectionType::kOrthographic
                                                                                 : ProjectionType::kPerspective;
}

}  // namespace world
