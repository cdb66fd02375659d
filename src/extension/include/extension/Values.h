#pragma once

// The records that scripts and manager hand each other.
namespace api {

struct Point3d {
  Point3d() = default;
  Point3d(double x, double y, double z) : x(x), y(y), z(z) {}

  double x = 0, y = 0, z = 0;
};

struct Vector3d {
  Vector3d() = default;
  Vector3d(double x, double y, double z) : x(x), y(y), z(z) {}

  double x = 0, y = 0, z = 0;
};

// Three rows of four, the translation in inches at the end of each. A default one is all zero.
struct Affine3d {
  Affine3d() = default;
  Affine3d(double m00, double m01, double m02, double tx, double m10, double m11, double m12, double ty, double m20,
           double m21, double m22, double tz)
      : m{m00, m01, m02, tx, m10, m11, m12, ty, m20, m21, m22, tz} {}

  double m[12] = {};
};

// How the render camera frames the view.
struct CameraConfig {
  enum { kOrthographic, kPanoramic, kPerspective };

  int type = kPerspective;
  float hfov_degrees = 0;
  float vfov_degrees = 0;
  bool autofocus = false;
  float ortho_height = 0;  // inches
  int resolution_x = 0;
  int resolution_y = 0;
};

}  // namespace api
