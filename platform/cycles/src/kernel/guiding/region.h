#pragma once

#include <memory>
#include <span>

#include "kernel/guiding/direction_map.h"

namespace ccl {

using OpeningMap = DirectionMap<32>;
using ScatterMap = DirectionMap<16>;

// What a training path found at one of its surfaces. Amounts are means of the three colours, weighted by MIS, as the
// surface would send them on if it were white.
struct PathVertex {
  float3 position;
  uint8_t facing = 0;     // see Guide::Facing
  bool is_first = false;  // the camera sees it
  bool is_matte = false;  // its directions say something about the light, not about the surface

  float far_light = 0, near_light = 0;  // from samples of the two groups of lights

  // From a sample of the openings, and from the scattered ray, if that left the scene. Their pdfs are those of both
  // ways together.
  struct Sky {
    float light = 0, pdf = 0;
    uint16_t bin = 0;  // of an OpeningMap
  } through_opening{}, by_chance{};

  // All that the scattered ray brought, at once or after more bounces.
  float scattered = 0;
  float pdf = 0, bsdf_pdf = 0;           // of its direction
  uint16_t bin = 0, near_light_bin = 0;  // of a ScatterMap: its direction, and that of the near light

  float Light() const { return far_light + near_light + through_opening.light + scattered; }
};

// What is known about the light on surfaces that lie together and face the same way. Where nothing is, the amounts make
// roulette go by throughput alone.
struct Region {
  float light = 1, variance = 0;  // mean and variance of all that one path finds

  // Root mean squares of what one ray of each kind brings.
  float far_light = 1, near_light = 1, scattered = 1;
  float sky_light = 0;  // mean of what comes through the openings

  float guided_share = 0;                      // of the scattered rays, which `scatter` directs in place of the BSDF
  std::unique_ptr<const ScatterMap> scatter;   // null where the BSDF does about as well
  std::unique_ptr<const OpeningMap> openings;  // where the sky is seen; null where nearly all of it is, or none
};

Region LearnRegion(std::span<const PathVertex> vertices);

}  // namespace ccl
