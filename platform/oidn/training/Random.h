#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "util/types.h"

namespace oidn::training {

// Random numbers by permuted congruence (PCG), one stream a seed.
struct Random {
  std::uint64_t state;
  explicit Random(std::uint64_t seed) : state(seed * 0x9E3779B97F4A7C15ull + 0x1234567) {
    for (int i = 0; i < 4; ++i) Next();
  }
  std::uint32_t Next() {
    state = state * 6364136223846793005ull + 1442695040888963407ull;
    const auto shifted = static_cast<std::uint32_t>(((state >> 18) ^ state) >> 27);
    const auto turn = static_cast<std::uint32_t>(state >> 59);
    return (shifted >> turn) | (shifted << ((32 - turn) & 31));
  }
  float Uniform() { return static_cast<float>(Next() >> 8) * 0x1p-24f; }
  float Range(float a, float b) { return a + (b - a) * Uniform(); }
  float LogRange(float a, float b) { return a * std::pow(b / a, Uniform()); }
  int Below(int n) { return std::min(static_cast<int>(Uniform() * static_cast<float>(n)), n - 1); }
  bool Chance(float p) { return Uniform() < p; }
  // Nearly, and quickly: the sum of four uniform bytes.
  float Normal() {
    const std::uint32_t bits = Next(), pairs = (bits & 0xff00ffu) + (bits >> 8 & 0xff00ffu);
    return (static_cast<float>((pairs & 0xffffu) + (pairs >> 16)) - 510) / 147.8f;
  }
  // For small means (Knuth).
  int Poisson(float mean) {
    int count = 0;
    for (float product = Uniform() * std::exp(mean); product > 1; product *= Uniform()) ++count;
    return count;
  }
  // Linear, its brightest channel between the two.
  ccl::float3 Color(float lowest, float highest, float saturation) {
    const float v = Range(lowest, highest);
    return {v * (1 - saturation * Uniform()), v * (1 - saturation * Uniform()), v * (1 - saturation * Uniform())};
  }
};

}  // namespace oidn::training
