#pragma once

#include "cgmath/Tuple.h"

// Transforms as people edit them: scale first, then rotation, then translation. Angles are in degrees.
namespace world {

struct Transform2D {
  cgmath::Tuple2<float> scale{1.0f, 1.0f};
  cgmath::Tuple2<float> translation;
  float rotation = 0.0f;

  friend bool operator==(const Transform2D&, const Transform2D&) = default;
};

struct Transform3D {
  cgmath::Tuple3<float> scale{1.0f, 1.0f, 1.0f};
  cgmath::Tuple3<float> translation;
  cgmath::Tuple3<float> rotation;

  friend bool operator==(const Transform3D&, const Transform3D&) = default;
};

}  // namespace world
