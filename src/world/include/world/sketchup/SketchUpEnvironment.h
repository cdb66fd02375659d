#pragma once

#include <string>

#include "cgmath/Tuple.h"
#include "cgmath/Vector.h"
#include "util/Path.h"
#include "world/sketchup/SketchUpIds.h"

namespace world {

// Component: one of the host's image-based skies.
struct SketchUpEnvironment {
  SketchUpEnvironmentId id;
  std::string name;
  std::string description;
  util::Path image_path;  // where its image was written to; empty when that failed
  bool linked_sun = false;
  cgmath::Tuple2<float> sun_position;  // in the image, as the host reports it
  cgmath::Vector3f sun_direction;      // unit vector towards the sun
  float reflection_exposure = 1.0f;
  bool use_for_reflections = false;
  float skydome_exposure = 1.0f;
  bool use_as_skydome = false;
  float rotation = 0.0f;  // degrees
};

// Tag of the one environment that the host shows.
struct SketchUpCurrentEnvironment {};

// Context value: the host's current environment takes the place of the render's.
struct SketchUpEnvironmentTracking {
  bool enabled = false;
};

}  // namespace world
