/*
 * Turns camera settings into a PinholeCamera and maps between pixels and rays. MakePinholeCamera
 * clamps the resolution and picks a factory; these build on MakeCameraFrame for the axes, and the
 * perspective and orthographic ones lay out an image plane, while the panoramic one stores a
 * rotation. GetRay goes from a pixel to a ray and GetPixel from a point back to a pixel, so the
 * two must change together.
 */
#include "world/scene/PinholeCamera.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "cgmath/Angle.h"
#include "world/scene/CameraFields.h"

namespace world {

using cgmath::Vector3f;

namespace {

constexpr float kPi = std::numbers::pi_v<float>;
// Below this sine of the angle between them, two unit vectors count as parallel.
constexpr float kParallel = 1e-6f;

// The length of the cross product is the sine only for unit vectors. Opposite vectors count as
// parallel too.
bool AreParallel(const Vector3f& a, const Vector3f& b) { return Length(Cross(a, b)) < kParallel; }

PinholeCamera MakeCamera(PinholeCamera::Type type, cgmath::Size<int> resolution, const cgmath::LookAt& look_at,
                         const CameraFrame& frame, float near_clip) {
  PinholeCamera camera;
  camera.type = type;
  camera.width = static_cast<float>(resolution.width);
  camera.height = static_cast<float>(resolution.height);
  camera.position = look_at.position;
  camera.direction = frame.direction;
  // This is the given up vector, normalized but not squared to the view; frame.up is the
  // perpendicular one.
  camera.up = Normalize(look_at.up);
  camera.near_clip = near_clip;
  return camera;
}

// Lays the picture over a rectangle of the given width around a point in front of the eye.
void PlaceImagePlane(PinholeCamera& camera, const CameraFrame& frame, float distance, float plane_width,
                     float plane_height) {
  // Starts at the top left corner: half a width to the left and half a height up from the center.
  camera.plane_origin =
      camera.position + distance * frame.direction - plane_width / 2 * frame.right + plane_height / 2 * frame.up;
  camera.pixel_step_x = plane_width / camera.width * frame.right;
  // Negative because rows count downwards. A plane 4 wide over 800 pixels gives a horizontal step
  // of 0.005.
  camera.pixel_step_y = -(plane_height / camera.height) * frame.up;
}

Vector3f GetViewDirection(const cgmath::LookAt& look_at) {
  const Vector3f direction = Normalize(look_at.target - look_at.position);
  // Covers a target that coincides with the position; the camera then looks along +y.
  return direction == Vector3f{} ? Vector3f{0, 1, 0} : direction;
}

}  // namespace

CameraFrame MakeCameraFrame(const cgmath::LookAt& look_at) {
  const Vector3f direction = GetViewDirection(look_at);

  Vector3f up = Normalize(look_at.up);
  // Two fallbacks are needed: looking straight down with up at +z, the first changes nothing, and
  // the second picks +y. That gives right = +x and up = +y.
  if (AreParallel(direction, up)) up = {0, 0, 1};
  if (AreParallel(direction, up)) up = {0, 1, 0};

  const Vector3f right = Normalize(Cross(direction, up));
  // The second cross product makes up perpendicular to the view, even where the given one is
  // tilted.
  return {right, Normalize(Cross(right, direction)), direction};
}

// For perspective and orthographic cameras this is depth along the view, negative behind the eye.
// A panorama looks in all directions, so there it is the straight distance.
float GetViewDistance(const Camera& camera, const cgmath::Point3f& point) {
  const Vector3f to_point = point - camera.look_at.position;
  if (camera.projection_type == ProjectionType::kPanoramic) return Length(to_point);
  return Dot(to_point, GetViewDirection(camera.look_at));
}

cgmath::Size<int> GetRenderResolution(const Camera& camera) {
  constexpr int kLongestSide = static_cast<int>(kResolutionRange.maximum);
  // At least 1 in both directions, as the factories divide by width and height.
  return {std::clamp(camera.resolution.width, 1, kLongestSide), std::clamp(camera.resolution.height, 1, kLongestSide)};
}

PinholeCamera PinholeCamera::MakePerspectiveCamera(cgmath::Size<int> resolution, const cgmath::LookAt& look_at,
                                                   float horizontal_fov_deg, bool enable_dof, float lens_radius,
                                                   float focal_distance, float near_clip) {
  const CameraFrame frame = MakeCameraFrame(look_at);
  PinholeCamera camera = MakeCamera(Type::kPerspective, resolution, look_at, frame, near_clip);
  camera.right = frame.right;
  camera.true_up = frame.up;
  // Without depth of field the radius is zero, whatever lens_radius says.
  camera.lens_radius = enable_dof ? lens_radius : 0.0f;
  camera.focal_distance = focal_distance;

  // Rays don't depend on how far away the plane is, as long as it is in front of the eye.
  const float distance = focal_distance > 0.0f ? focal_distance : 1.0f;
  // The angle is capped because the tangent grows without bound towards 180 degrees. At 90 degrees
  // and distance 1 the plane is 2 wide, and 1920 by 1080 pixels make it 1.125 high.
  const float plane_width =
      2 * std::tan(cgmath::DegreesToRadians(std::min(horizontal_fov_deg, kLargestFov) / 2)) * distance;
  PlaceImagePlane(camera, frame, distance, plane_width, plane_width * camera.height / camera.width);
  return camera;
}

PinholeCamera PinholeCamera::MakeOrthographicCamera(cgmath::Size<int> resolution, const cgmath::LookAt& look_at,
                                                    float ortho_height, float near_clip) {
  const CameraFrame frame = MakeCameraFrame(look_at);
  PinholeCamera camera = MakeCamera(Type::kOrthographic, resolution, look_at, frame, near_clip);
  // The height is given and the width follows from the aspect ratio: 10 high at 1920 by 1080 is
  // about 17.8 wide.
  PlaceImagePlane(camera, frame, 1.0f, ortho_height * camera.width / camera.height, ortho_height);
  return camera;
}

PinholeCamera PinholeCamera::MakePanoramicCamera(cgmath::Size<int> resolution, const cgmath::LookAt& look_at,
                                                 float near_clip) {
  const CameraFrame frame = MakeCameraFrame(look_at);
  PinholeCamera camera = MakeCamera(Type::kPanoramic, resolution, look_at, frame, near_clip);
  // The columns are right, up and direction, so multiplying by it turns camera coordinates into
  // world ones, and its transpose does the reverse.
  camera.panorama_frame = cgmath::FromColumns(frame.right, frame.up, frame.direction);
  return camera;
}

PinholeCamera MakePinholeCamera(const Camera& camera) {
  const cgmath::Size<int> resolution = GetRenderResolution(camera);
  switch (camera.projection_type) {
    case ProjectionType::kPerspective:
      return PinholeCamera::MakePerspectiveCamera(resolution, camera.look_at, camera.perspective_horizontal_fov_deg,
                                                  camera.perspective_enable_dof, camera.perspective_lens_radius,
                                                  camera.perspective_focal_distance, camera.near_clip_depth);
    case ProjectionType::kPanoramic:
      return PinholeCamera::MakePanoramicCamera(resolution, camera.look_at, camera.near_clip_depth);
    case ProjectionType::kOrthographic:
      return PinholeCamera::MakeOrthographicCamera(resolution, camera.look_at, camera.ortho_height,
                                                   camera.near_clip_depth);
  }
  return {};
}

// The pixel may be fractional: whole numbers lie on pixel corners, so the center of the first
// pixel is (0.5, 0.5).
CameraRay GetRay(const PinholeCamera& camera, cgmath::Point2f pixel) {
  const cgmath::Point3f on_plane = camera.plane_origin + pixel.x * camera.pixel_step_x + pixel.y * camera.pixel_step_y;
  switch (camera.type) {
    case PinholeCamera::Type::kOrthographic:
      // From beside the eye, a metre before the image plane.
      return {on_plane - camera.direction, camera.direction, camera.near_clip};

    case PinholeCamera::Type::kPerspective: {
      const Vector3f direction = Normalize(on_plane - camera.position);
      // The near clip is a depth along the view, so it is divided by the cosine to get a length
      // along the ray: 0.1 at a cosine of 0.5 becomes 0.2.
      return {camera.position, direction, camera.near_clip / Dot(direction, camera.direction)};
    }
    case PinholeCamera::Type::kPanoramic: {
      // The width spans a full turn. Its middle gives pi / 2, which is straight ahead, three
      // quarters give 0, which is to the right, and both edges look backwards.
      const float azimuth = (3 * kPi - 4 * kPi * pixel.x / camera.width) / 2;
      // Runs from 0 at the top, straight up, to pi at the bottom, straight down.
      const float zenith = kPi * pixel.y / camera.height;
      const Vector3f local{std::cos(azimuth) * std::sin(zenith), std::cos(zenith),
                           std::sin(azimuth) * std::sin(zenith)};
      return {camera.position, camera.panorama_frame * local, camera.near_clip};
    }
  }
  return {};
}

// Inverts GetRay. For a perspective camera the point must lie in front of the eye: at zero depth
// the division below has no meaning, and a point behind would be mirrored through the eye.
cgmath::Point2f GetPixel(const PinholeCamera& camera, const cgmath::Point3f& point) {
  Vector3f to_point = point - camera.position;
  if (camera.type == PinholeCamera::Type::kPanoramic) {
    const Vector3f local = Normalize(Transpose(camera.panorama_frame) * to_point);
    // Matches the angles in GetRay: a point straight to the right gives 0.5 + 0.25, three quarters
    // of the width.
    return {camera.width * (0.5f + std::atan2(local.x, local.z) / (2 * kPi)),
            camera.height * (0.5f - std::asin(local.y) / kPi)};
  }

  const Vector3f to_plane = camera.plane_origin - camera.position;
  if (camera.type == PinholeCamera::Type::kPerspective) {
    // Stretches the vector until its depth equals that of the image plane. An orthographic point
    // needs no such step, as its depth is perpendicular to both pixel steps and drops out of the
    // products below.
    to_point = Dot(to_plane, camera.direction) / Dot(to_point, camera.direction) * to_point;
  }
  const Vector3f on_plane = to_point - to_plane;
  // Dividing by the squared length counts steps: an offset of 2 with a step of 0.005 gives 0.01 /
  // 0.000025 = 400 pixels.
  return {Dot(on_plane, camera.pixel_step_x) / LengthSquared(camera.pixel_step_x),
          Dot(on_plane, camera.pixel_step_y) / LengthSquared(camera.pixel_step_y)};
}

}  // namespace world
