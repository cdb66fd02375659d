#pragma once

#include <cstdint>

#include "cgmath/LookAt.h"
#include "cgmath/Matrix3x3.h"
#include "cgmath/Size.h"
#include "cgmath/Vector.h"

// How the picture of a camera lies in its scene: for the renderer, for picks and for what is drawn over the picture.
namespace world {

struct Camera;

// Unit vectors at right angles to each other.
struct CameraFrame {
  cgmath::Vector3f right;
  cgmath::Vector3f up;
  cgmath::Vector3f direction;
};

// Always a proper frame. A camera that looks nowhere looks along +y; an up vector that says nothing gives way to +z, or
// to +y for a vertical view.
CameraFrame MakeCameraFrame(const cgmath::LookAt& look_at);

// How far away the renderer takes a point to be, for focus and clipping: along the view axis, or along the ray in a
// panorama.
float GetViewDistance(const Camera& camera, const cgmath::Point3f& point);

// The size of the picture in pixels: what the scene asks for, within what can be rendered.
cgmath::Size<int> GetRenderResolution(const Camera& camera);

// Degrees. At 180 the picture would have no end, and beyond it would be upside down.
inline constexpr float kLargestFov = 179;

struct CameraRay {
  cgmath::Point3f origin;
  cgmath::Vector3f direction;  // of length 1
  float near = 0.0f;           // metres along the ray; what is closer isn't shown
};

// Described well enough to shoot a ray through any pixel of the picture. Pixel (0, 0) is the top left one, and a
// pixel's place is that of its top left corner.
struct PinholeCamera {
  enum class Type : std::uint32_t { kOrthographic = 0, kPanoramic = 1, kPerspective = 2 };

  Type type = Type::kPerspective;
  float width = 0.0f;  // pixels
  float height = 0.0f;
  cgmath::Point3f position;
  cgmath::Vector3f direction;
  cgmath::Vector3f up;
  // Columns: right, up and direction of a panorama.
  cgmath::Matrix3x3 panorama_frame = cgmath::kIdentity3x3;

  // Where pixels lie in the world; unused by a panorama.
  cgmath::Point3f plane_origin;
  cgmath::Vector3f pixel_step_x;
  cgmath::Vector3f pixel_step_y;

  // The lens of a perspective camera.
  cgmath::Vector3f right;
  cgmath::Vector3f true_up;
  float lens_radius = 0.0f;
  float focal_distance = 0.0f;

  float near_clip = 0.0f;

  static PinholeCamera MakePerspectiveCamera(cgmath::Size<int> resolution, const cgmath::LookAt& look_at,
                                             float horizontal_fov_deg, bool enable_dof, float lens_radius,
                                             float focal_distance, float near_clip);
  // The image plane lies a metre in front of the eye.
  static PinholeCamera MakeOrthographicCamera(cgmath::Size<int> resolution, const cgmath::LookAt& look_at,
                                              float ortho_height, float near_clip);
  static PinholeCamera MakePanoramicCamera(cgmath::Size<int> resolution, const cgmath::LookAt& look_at,
                                           float near_clip);
};

PinholeCamera MakePinholeCamera(const Camera& camera);

// These two undo each other. Both go on beyond the edges of the picture.
CameraRay GetRay(const PinholeCamera& camera, cgmath::Point2f pixel);
cgmath::Point2f GetPixel(const PinholeCamera& camera, const cgmath::Point3f& point);

}  // namespace world
