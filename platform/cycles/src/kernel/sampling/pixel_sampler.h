#pragma once

#include <algorithm>
#include <bit>

#include "kernel/sampling/sampler.h"

namespace ccl {

// The random numbers of one sample of a pixel. The pixels of a block share one sequence, of which each takes a stretch,
// in Z order (Ahmed and Wonka, "Screen-Space Blue-Noise Diffusion of Monte Carlo Sampling Error via Hierarchical
// Ordering of Pixels", 2020). Once all planned samples are taken, neighbours together are as well stratified as each is
// alone: their errors cancel, which leaves fine grain in place of blotches, for the eye and for the denoiser.
// Pictures of different widths have independent numbers.
inline Sampler PixelSampler(uint32_t x, uint32_t y, uint32_t width, uint32_t sample, uint32_t planned_samples) {
  constexpr uint32_t kSideBits = 6;
  const auto spread = [](uint32_t bits) {
    bits &= (1 << kSideBits) - 1;
    bits = (bits | bits << 4) & 0x0f0f;
    bits = (bits | bits << 2) & 0x3333;
    return (bits | bits << 1) & 0x5555;
  };
  const uint32_t stretch = std::bit_ceil(std::clamp(planned_samples, 1u, 1u << (32 - 2 * kSideBits)));
  const uint32_t block = (y >> kSideBits) << 16 | x >> kSideBits;
  return {Hash(Hash(width) + block), (spread(x) | spread(y) << 1) * stretch + sample};
}

}  // namespace ccl
