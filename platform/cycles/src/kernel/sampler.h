#pragma once

#include <cstdint>

#include "util/types.h"

namespace ccl {

inline uint32_t ReverseBits(uint32_t x) {
  x = __builtin_bswap32(x);
  x = ((x & 0x0f0f0f0fu) << 4) | ((x >> 4) & 0x0f0f0f0fu);
  x = ((x & 0x33333333u) << 2) | ((x >> 2) & 0x33333333u);
  return ((x & 0x55555555u) << 1) | ((x >> 1) & 0x55555555u);
}

// Avalanches all bits (Wellons' lowbias32).
inline uint32_t Hash(uint32_t x) {
  x ^= x >> 16;
  x *= 0x21f0aaadu;
  x ^= x >> 15;
  x *= 0xd35a2d97u;
  return x ^ (x >> 15);
}
inline uint32_t Hash(uint32_t x, uint32_t y) { return Hash(x * 0x9e3779b9u ^ Hash(y)); }

// Well-stratified points: the two-dimensional Sobol sequence, shuffled and Owen-scrambled anew for every pixel and
// purpose (Burley, "Practical Hash-based Owen Scrambling", 2020). Any number of samples is evenly spread, and every
// further one fills the gaps that are left.
class Sampler {
 public:
  Sampler(uint32_t pixel, uint32_t sample) : pixel_(pixel), reversed_sample_(ReverseBits(sample)) {}

  // `purpose` tells independent decisions of a path apart.
  float2 Get(uint32_t purpose) const {
    const uint32_t seed = Hash(pixel_ + purpose * 0x9e3779b9u);
    const uint32_t index = ReverseBits(Scramble(reversed_sample_, seed));
    return {ToUnit(ReverseBits(Scramble(index, seed * 0x2c9277b5u + 1))),
            ToUnit(ReverseBits(Scramble(SecondDimension(index), seed * 0x5f356495u + 2)))};
  }

 private:
  // A random Owen scrambling of a number whose bits stand in reverse (Laine and Karras, constants by Vegdahl).
  static uint32_t Scramble(uint32_t x, uint32_t seed) {
    x ^= x * 0x3d20adeau;
    x += seed;
    x *= (seed >> 16) | 1;
    x ^= x * 0x05526c56u;
    return x ^ (x * 0x53a22864u);
  }

  // The generator matrix of the second dimension is Pascal's triangle modulo 2: bit i of the result sums the bits whose
  // positions contain i as a bit set.
  static uint32_t SecondDimension(uint32_t x) {
    x ^= (x & 0xaaaaaaaau) >> 1;
    x ^= (x & 0xccccccccu) >> 2;
    x ^= (x & 0xf0f0f0f0u) >> 4;
    x ^= (x & 0xff00ff00u) >> 8;
    return x ^ ((x & 0xffff0000u) >> 16);
  }

  static float ToUnit(uint32_t x) { return static_cast<float>(x >> 8) * 0x1p-24f; }

  uint32_t pixel_;
  uint32_t reversed_sample_;
};

}  // namespace ccl
