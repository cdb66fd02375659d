/*
 * Builds the cameras that picking rays are made from. Each factory derives an orthonormal frame
 * from the look-at, fills in the fields common to all types and then adds those of its own
 * projection. Perspective and orthographic cameras get an image plane, stored as its upper left
 * corner and the steps to the next column and row, while a panoramic one gets a rotation matrix
 * instead.
 */
#include "picking/Camera.h"

#include <algorithm>
#include <cmath>

#include "cgmath/Angle.h"
#include "world/scene/Lens.h"

namespace engine {

using cgmath::Vector3f;

namespace {

constexpr int kMaxImageSide = 16384;  // pixels

// Below this sine of the angle between them, two unit vectors count as parallel.
constexpr float kParallel = 1e-6f;

// The cross product of unit vectors is as long as the sine of their angle, so opposite vectors
// count as parallel too.
bool AreParallel(const Vector3f& a, const Vector3f& b) { return Length(Cross(a, b)) < kParallel; }

Camera MakeCamera(Camera::Type type, cgmath::Size<int> resolution, const cgmath::LookAt& look_at,
                  const CameraFrame& frame, float near_clip) {
  Camera camera;
  camera.type = type;
  camera.width = static_cast<float>(resolution.width);
  camera.height = static_cast<float>(resolution.height);
  camera.position = look_at.position;
  camera.direction = frame.direction;
  // The scene's own up vector, which need not be perpendicular to the view; frame.up is.
  camera.up = Normalize(look_at.up);
  camera.near_clip = near_clip;
  return camera;
}

// Lays the picture over a rectangle of the given width around a point in front of the eye.
void PlaceImagePlane(Camera& camera, const CameraFrame& frame, float distance, float plane_width, float plane_height) {
  camera.plane_origin =
      camera.position + distance * frame.direction - plane_width / 2 * frame.right + plane_height / 2 * frame.up;
  camera.pixel_step_x = plane_width / camera.width * frame.right;
  // Negative because rows are counted downwards from the upper left corner.
  camera.pixel_step_y = -(plane_height / camera.height) * frame.up;
}

}  // namespace

CameraFrame MakeCameraFrame(const cgmath::LookAt& look_at) {
  const Vector3f direction = world::GetViewDirection(look_at);

  Vector3f up = Normalize(look_at.up);
  // A view along the up vector would give a cross product of zero. Looking down (0, 0, -1) with up
  // (0, 0, 1), the first substitute is parallel as well, and the second leads to right = (1, 0, 0)
  // and up = (0, 1, 0).
  if (AreParallel(direction, up)) up = {0, 0, 1};
  if (AreParallel(direction, up)) up = {0, 1, 0};

  const Vector3f right = Normalize(Cross(direction, up));
  return {right, Normalize(Cross(right, direction)), direction};
}

cgmath::Size<int> GetRenderResolution(const world::Camera& camera) {
  // One pixel at least, since the plane's steps are divided by both sides: 0 x 20000 becomes 1 x
  // 16384.
  return {std::clamp(camera.resolution.width, 1, kMaxImageSide),
          std::clamp(camera.resolution.height, 1, kMaxImageSide)};
}

Camera Camera::MakePerspectiveCamera(cgmath::Size<int> resolution, const cgmath::LookAt& look_at,
                                     float horizontal_fov_deg, bool enable_dof, float lens_radius, float focal_distance,
                                     float near_clip) {
  const CameraFrame frame = MakeCameraFrame(look_at);
  Camera camera = MakeCamera(Type::kPerspective, resolution, look_at, frame, near_clip);
  camera.right = frame.right;
  camera.true_up = frame.up;
  camera.lens_radius = enable_dof ? lens_radius : 0.0f;
  camera.focal_distance = focal_distance;

  // Rays don't depend on how far away the plane is, as long as it is in front of the eye.
  const float distance = focal_distance > 0.0f ? focal_distance : 1.0f;
  // The angle is capped because the tangent grows without bound towards 180 degrees. With 90
  // degrees and distance 2 the plane is 4 wide; a picture of 200 x 100 makes it 2 high, with steps
  // of 0.02.
  const float plane_width =
      2 * std::tan(cgmath::DegreesToRadians(std::min(horizontal_fov_deg, kLargestFov) / 2)) * distance;
  PlaceImagePlane(camera, frame, distance, plane_width, plane_width * camera.height / camera.width);
  return camera;
}

Camera Camera::MakeOrthographicCamera(cgmath::Size<int> resolution, const cgmath::LookAt& look_at, float ortho_height,
                                      float near_clip) {
  const CameraFrame frame = MakeCameraFrame(look_at);
  Camera camera = MakeCamera(Type::kOrthographic, resolution, look_at, frame, near_clip);
  // Here the height is given and the width follows: a height of 10 with 200 x 100 pixels is 20
  // wide. The distance moves the plane without scaling it.
  PlaceImagePlane(camera, frame, 1.0f, ortho_height * camera.width / camera.height, ortho_height);
  return camera;
}

Camera Camera::MakePanoramicCamera(cgmath::Size<int> resolution, const cgmath::LookAt& look_at, float near_clip) {
  const CameraFrame frame = MakeCameraFrame(look_at);
  Camera camera = MakeCamera(Type::kPanoramic, resolution, look_at, frame, near_clip);
  // Turns x into right, y into up and z into the view direction.
  camera.panorama_frame = cgmath::FromColumns(frame.right, frame.up, frame.direction);
  return camera;
}

}  // namespace engine
