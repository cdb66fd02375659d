#pragma once

#include "graph/node.h"

namespace ccl {

enum { CAMERA_PERSPECTIVE, CAMERA_ORTHOGRAPHIC, CAMERA_PANORAMA };
enum { PANORAMA_EQUIRECTANGULAR };

// "matrix" has the columns right, up, view direction and position. A panorama looks along its local +x with +z up.
class Camera : public Node {
 public:
  static const NodeType& node_type();
  Camera() : Node(node_type()) {}
  Camera& operator=(const Camera&) = default;

  Transform matrix;
  int camera_type = CAMERA_PERSPECTIVE;
  int panorama_type = PANORAMA_EQUIRECTANGULAR;
  float fov = 0.785398f;     // radians, along the shorter side of the image
  float nearclip = 1e-5f;    // metres along the view axis
  float aperturesize = 0;    // lens radius in metres
  float focaldistance = 10;  // metres along the view axis
  int full_width = 1024;
  int full_height = 512;
  float viewplane_left = -1;
  float viewplane_right = 1;
  float viewplane_bottom = -1;
  float viewplane_top = 1;

  // The view plane of a perspective camera and of a panorama: the shorter side reaches from -1 to 1.
  void compute_auto_viewplane();
};

}  // namespace ccl
