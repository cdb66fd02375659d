#pragma once

#include "util/types.h"

namespace ccl {

struct NoiseSettings {
  float detail = 0;        // octaves after the first; a fraction blends in the next one
  float roughness = 0.5f;  // amplitude of each octave relative to the one before
  float distortion = 0;
  bool normalize = true;  // to 0..1 around 0.5, else around 0
};

// Perlin's gradient noise, summed over octaves.
float FractalNoise(float3 position, const NoiseSettings& settings);

// Three of them that have nothing to do with each other.
float3 FractalNoiseColor(float3 position, const NoiseSettings& settings);

}  // namespace ccl
