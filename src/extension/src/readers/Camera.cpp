/*
 * Converts a camera of the host into a SketchUpCamera record with its points in metres.
 * GetCameraType folds two flags into one type, and UpdateView uses it too, so both ways of reading
 * a view agree.
 */
#include "readers/Camera.h"

#include <spdlog/spdlog.h>

#include "readers/HostCall.h"
#include "readers/Units.h"

namespace api {
namespace {

cgmath::LookAt GetCameraLookAt(SUCameraRef camera) {
  SUPoint3D eye{}, target{};
  SUVector3D up{};
  Check(SUCameraGetOrientation(camera, &eye, &target, &up));
  // The up vector is a direction, so it goes without the change of unit that the two points need.
  return {ToMetres(eye), ToMetres(target), Narrow<cgmath::Vector3f>(up)};
}

}  // namespace

world::SketchUpCameraType GetCameraType(bool perspective, bool two_point) {
  using enum world::SketchUpCameraType;
  // Orthographic wins over two_point: false with true gives kOrthographic.
  if (!perspective) return kOrthographic;
  return two_point ? kTwoPointPerspective : kPerspective;
}

world::SketchUpCamera ConvertCamera(SUCameraRef camera) {
  if (!SUIsValid(camera)) return {};

  const bool perspective = Get(SUCameraGetPerspective, camera);
  const bool two_point = Get(SUCameraGet2D, camera);
  if (two_point && !perspective) {
    spdlog::error("Invalid camera state: orthographic camera cannot be 2D. Treating as orthographic.");
  }
  // The host gives a field of view only for a perspective camera and a frustum height only for an
  // orthographic one, so the other becomes 0. A missing 2D scale becomes 1, which scales nothing.
  return {.type = GetCameraType(perspective, two_point),
          .look_at = GetCameraLookAt(camera),
          .fov = static_cast<float>(TryGet(SUCameraGetPerspectiveFrustumFOV, camera).value_or(0)),
          .fov_is_height = Get(SUCameraGetFOVIsHeight, camera),
          .ortho_height = static_cast<float>(TryGet(SUCameraGetOrthographicFrustumHeight, camera).value_or(0)),
          .scale_2d = static_cast<float>(TryGet(SUCameraGetScale2D, camera).value_or(1))};
}

}  // namespace api
