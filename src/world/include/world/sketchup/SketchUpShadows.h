#pragma once

#include <cstdint>

#include "cgmath/Vector.h"

namespace world {

// The time and the place that the host's sun stands for.
struct SketchUpShadowInfo {
  double latitude = 0.0;   // degrees north
  double longitude = 0.0;  // degrees east
  double tz_offset = 0.0;  // hours from UTC
  int day_of_year = 0;
  std::int64_t time = 0;  // seconds; only the time of day counts
  bool daylight_savings = false;
};

// Context value: the host's shadow settings.
struct SketchUpShadows {
  bool enabled = false;
  SketchUpShadowInfo info;
  cgmath::Vector3f sun_direction;  // as the host reports it; may be zero
  bool use_sun_for_all_shading = false;
};

// Context value: the sun of the procedural sky follows the host's.
struct SketchUpNishitaSunTracking {
  bool enabled = false;
};

// The unit vector towards the sun: X is east, Y north, Z up.
cgmath::Vector3f CalculateSunDirection(const SketchUpShadowInfo& info);

// The direction that the host reports or, where it has none, the calculated one.
cgmath::Vector3f GetSunDirection(const SketchUpShadows& shadows);

}  // namespace world
