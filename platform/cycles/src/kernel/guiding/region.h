#pragma once

#include <memory>
#include <span>

#include "kernel/guiding/direction_map.h"

namespace ccl {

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
    uint16_t bin = 0;
  } through_opening{}, by_chance{};

  // All that the scattered ray brought, at once or after more bounces.
  float scattered = 0;
  float pdf = 0, bsdf_pdf = 0;           // of its direction
  uint16_t bin = 0, near_light_bin = 0;  // of its direction, and of that of the near light

  float Light() const { return far_light + near_light + through_opening.light + scattered; }
};

// What is known about the light on surfaces that lie together and face the same way. Where nothing is, the amounts make
// roulette go by throughput alone.
struct Region {
  float light = 1, variance = 0;  // mean and variance of all that one path finds

  // Root mean squares of what one ray of each kind brings.
  float far_light = 1, near_light = 1, scattered = 1;
  float sky_light = 0;  // mean of what comes through the openings

  float guided_share = 0;                        // of the scattered rays, which `scatter` directs in place of the BSDF
  std::unique_ptr<const DirectionMap> scatter;   // null where the BSDF does about as well
  std::unique_ptr<const DirectionMap> openings;  // where the sky is seen; null where nearly all of it is, or none
};

// Sums up the vertices of a region, however many they are.
class RegionLearner {
 public:
  void Add(const PathVertex& vertex);
  // `first` are the vertices that were added first, in their order. What was learned is tried on them.
  Region Finish(std::span<const PathVertex> first) const;

 private:
  void LearnOpenings(Region& region) const;
  void LearnScatter(std::span<const PathVertex> first, Region& region) const;

  size_t count_ = 0, matte_count_ = 0;
  double light_ = 0, squares_ = 0;
  double far_squares_ = 0, near_squares_ = 0, scattered_squares_ = 0;
  double escaped_ = 0, sky_light_ = 0;

  // By direction: integrals of the squared light, and the light of near lamps. Even and odd vertices stand apart.
  DirectionMap::Values sky_moments_{}, scatter_moments_[2]{}, near_light_{};
};

}  // namespace ccl
