#pragma once

#include "scene/geometry.h"

namespace ccl {

enum { LIGHT_POINT, LIGHT_DISTANT, LIGHT_BACKGROUND, LIGHT_AREA, LIGHT_SPOT };

// A light that an object places in the scene. Its emission is that of its one shader times "strength".
// Area and spot lights shine along the object's -z, a distant light's +z points towards the light.
// Angles are in radians, lengths in metres.
class Light : public Geometry {
 public:
  static const NodeType& node_type();
  Light() : Geometry(node_type(), LIGHT) {}

  int light_type = LIGHT_POINT;
  float3 strength{1, 1, 1};
  float size = 0;            // radius of point and spot lights; factor on "sizeu" and "sizev" of area lights
  float angle = 0;           // diameter of a distant light in the sky
  float spread = kHalfTurn;  // full opening of an area light
  float sizeu = 1;
  float sizev = 1;
  bool normalize = true;
  bool ellipse = false;
  float spot_angle = kHalfTurn / 4;  // full cone
  float spot_smooth = 0;
  bool use_mis = true;
  bool is_enabled = true;

  void tag_update(Scene* scene);

 private:
  static constexpr float kHalfTurn = 3.14159265358979f;
};

}  // namespace ccl
