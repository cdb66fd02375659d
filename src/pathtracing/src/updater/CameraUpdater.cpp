/*
 * Turns a scene camera into settings of the Cycles camera, film and buffers. Position and picture
 * size are written first, because the automatic viewplane is computed from the size. The
 * projection then adds its own settings, and the panorama replaces the matrix. Film filter and
 * buffer size don't depend on the projection.
 */
#include "updater/CameraUpdater.h"

#include <algorithm>
#include <cmath>

#include "cgmath/Angle.h"
#include "logging/Check.h"
#include "scene/camera.h"
#include "scene/film.h"
#include "scene/scene.h"
#include "session/buffers.h"
#include "updater/ToCcl.h"
#include "world/scene/PinholeCamera.h"

namespace engine {

namespace {

// The renderer takes the angle along the shorter side of the picture, in radians.
float GetShorterFov(float horizontal_fov_deg, cgmath::Size<int> resolution) {
  const float horizontal = cgmath::DegreesToRadians(std::min(horizontal_fov_deg, world::kLargestFov));
  // In a square or upright picture the width is the shorter side, so the angle holds as it is.
  if (resolution.width <= resolution.height) return horizontal;
  // Both angles share one distance to the picture plane, so the tangents of their halves scale
  // like the sides: 90 degrees at 1920x1080 give 2 * atan(0.5625), about 58.7 degrees.
  return 2 * std::atan(std::tan(horizontal / 2) * resolution.height / resolution.width);
}

ccl::Transform MakeTransform(const cgmath::Vector3f& x, const cgmath::Vector3f& y, const cgmath::Vector3f& z,
                             const cgmath::Point3f& origin) {
  return ToCcl({cgmath::FromColumns(x, y, z), ToVector(origin)});
}

void SetPixelFilter(const world::Camera& camera, ccl::Film& film) {
  const bool filtered = camera.pixel_filter_type == world::PixelFilterType::kGaussian ||
                        camera.pixel_filter_type == world::PixelFilterType::kBox;
  const bool gaussian = camera.pixel_filter_type == world::PixelFilterType::kGaussian;
  film.set("filter_type", gaussian ? ccl::FILTER_GAUSSIAN : ccl::FILTER_BOX);
  // The width is twice the size: 1.5 becomes 3. A type that is neither Gaussian nor box becomes a
  // box one pixel wide.
  film.set("filter_width", filtered ? 2 * camera.pixel_filter_size : 1.0f);
}

}  // namespace

void CameraUpdater::Update(const world::Camera& camera, ccl::BufferParams& buffer_params) {
  ccl::Scene& scene = scene_;
  CHECK(scene.camera != nullptr, "");
  ccl::Camera& target = *scene.camera;
  const cgmath::Size<int> resolution = GetRenderResolution(camera);
  const world::CameraFrame frame = world::MakeCameraFrame(camera.look_at);

  target.set("matrix", MakeTransform(frame.right, frame.up, frame.direction, camera.look_at.position));
  // Keeps the near plane in front of the camera even for a depth of zero or less.
  target.set("nearclip", std::max(camera.near_clip_depth, 1e-5f));
  target.set("full_width", resolution.width);
  target.set("full_height", resolution.height);

  switch (camera.projection_type) {
    case world::ProjectionType::kPerspective:
      target.set("camera_type", ccl::CAMERA_PERSPECTIVE);
      target.set("fov", GetShorterFov(camera.perspective_horizontal_fov_deg, resolution));
      // An aperture of zero makes a pinhole, which has everything in focus, so the focal distance
      // doesn't matter then.
      target.set("aperturesize", camera.perspective_enable_dof ? camera.perspective_lens_radius : 0.0f);
      target.set("focaldistance", camera.perspective_enable_dof ? camera.perspective_focal_distance : 0.0f);
      target.compute_auto_viewplane();
      break;

    case world::ProjectionType::kPanoramic:
      target.set("camera_type", ccl::CAMERA_PANORAMA);
      target.set("panorama_type", ccl::PANORAMA_EQUIRECTANGULAR);
      // A panorama looks along its +x axis, with +z up.
      target.set("matrix", MakeTransform(frame.direction, -frame.right, frame.up, camera.look_at.position));
      target.compute_auto_viewplane();
      break;

    case world::ProjectionType::kOrthographic: {
      const float half_height = camera.ortho_height / 2;
      // The height is given and the width follows the picture: a height of 2 at 1920x1080 spans 1
      // up and down and about 1.78 to each side.
      const float half_width = half_height * resolution.width / resolution.height;
      target.set("camera_type", ccl::CAMERA_ORTHOGRAPHIC);
      // Set by hand, since compute_auto_viewplane goes by the picture's proportions and would
      // overwrite the extent in scene units.
      target.set("viewplane.left", -half_width);
      target.set("viewplane.right", half_width);
      target.set("viewplane.bottom", -half_height);
      target.set("viewplane.top", half_height);
      break;
    }
  }

  SetPixelFilter(camera, *scene.film);

  // Full and partial size are equal: the buffer covers the whole picture, not a tile of it.
  buffer_params.width = buffer_params.full_width = resolution.width;
  buffer_params.height = buffer_params.full_height = resolution.height;
}

}  // namespace engine
