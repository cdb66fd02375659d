#pragma once

#include "world/Forward.h"

namespace world {

// Light that spills over the edges of what is bright: a halo, and the rays of a star.
struct BloomGlareData {
  bool enable = false;
  float bloom_power = 0.0f;
  float glare_power = 0.0f;
  int glare_ray_count = 6;
  float glare_angle = 0.0f;  // degrees
  float glare_blur = 0.5f;

  friend bool operator==(const BloomGlareData&, const BloomGlareData&) = default;
};

Entity CreateBloomGlareEntity(World& world, const BloomGlareData& bloom_glare);

}  // namespace world
