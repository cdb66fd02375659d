/*
 * Sends the host's view and the transform of the open component to the renderer.
 * OnActivePathChanged also stores that transform with its inverse in state_->edit_transform, which
 * the geometry handlers use in their conversions. So it has to run before the entities of a newly
 * opened component are converted.
 */
#include <spdlog/spdlog.h>

#include "ManagerState.h"
#include "readers/Camera.h"
#include "readers/Units.h"

namespace api {

// Kept also while no renderer runs: the component is still open when the next one starts.
void SuModelManager::OnActivePathChanged(Affine3d edit_transform) {
  // The 12 values come row by row, while the host's matrix is stored by columns. So m[0], m[4],
  // m[8] and a 0 form the first column, and the translation m[3], m[7], m[11] with a 1 the last.
  const double* m = edit_transform.m;
  const cgmath::Affine3d transform =
      ToAffine({{m[0], m[4], m[8], 0, m[1], m[5], m[9], 0, m[2], m[6], m[10], 0, m[3], m[7], m[11], 1}});
  const auto inverse = cgmath::Inverse(transform);
  if (!inverse) spdlog::warn("The edit transform has no inverse: what is edited now will be misplaced.");

  state_->edit_transform = {transform, inverse.value_or(cgmath::kIdentityTransform)};
  state_->Send(su::UpdateEditTransformMessage{state_->edit_transform});
}

void SuModelManager::UpdateView(const Point3d& eye, const Point3d& target, const Vector3d& up, float fov_degrees,
                                bool fov_is_height, float viewport_width, float viewport_height, bool perspective,
                                bool two_point, float ortho_height, float scale_2d) {
  // The points are only narrowed to float, not scaled as in ConvertCamera, so they have to arrive
  // in metres.
  const world::SketchUpCamera camera{
      .type = GetCameraType(perspective, two_point),
      .look_at = {Narrow<cgmath::Point3f>(eye), Narrow<cgmath::Point3f>(target), Narrow<cgmath::Vector3f>(up)},
      .fov = fov_degrees,
      .fov_is_height = fov_is_height,
      .ortho_height = ortho_height,
      .scale_2d = scale_2d};
  state_->Send(su::UpdateViewMessage{{camera, viewport_width, viewport_height}});
}

void SuModelManager::MatchViewport() { state_->Send(su::MatchViewportMessage{}); }

}  // namespace api
