#pragma once

#include <cstdint>

#include "util/types.h"

namespace ccl {

// Avalanches all bits (Wellons' lowbias32).
inline uint32_t Hash(uint32_t x) {
  x ^= x >> 16;
  x *= 0x21f0aaadu;
  x ^= x >> 15;
  x *= 0xd35a2d97u;
  return x ^ (x >> 15);
}

// Well-stratified points: the two-dimensional Sobol sequence, shuffled and Owen-scrambled anew for every seed and
// purpose (Burley, "Practical Hash-based Owen Scrambling", 2020). Any number of samples is evenly spread, and every
// further one fills the gaps that are left.
class Sampler {
 public:
  Sampler() = default;
  Sampler(uint32_t seed, uint32_t sample) : seed_(seed), reversed_sample_(ReverseBits(Splat(sample))) {}

  // A path takes its decisions in steps; each has four independent points. They are made together, since that takes
  // hardly longer than one.
  struct Points {
    float2 points[4];
    float2 operator[](int index) const { return points[index]; }
  };
  Points Get(uint32_t step) const {
    const uint32_t hash = Hash(seed_ + step * 0x9e3779b9u);
    const Lanes seed = (Splat(hash) ^ Lanes{0, 0x68bc21ebu, 0x02e5be93u, 0x967a889bu}) * 0x2c9277b5u;
    const Lanes index = ReverseBits(Scramble(reversed_sample_, seed));
    const Floats x = ToUnit(ReverseBits(Scramble(index, seed * 0x5f356495u + 1)));
    const Floats y = ToUnit(ReverseBits(Scramble(SecondDimension(index), seed * 0x32c9c8adu + 2)));
    return {{{x[0], y[0]}, {x[1], y[1]}, {x[2], y[2]}, {x[3], y[3]}}};
  }

 private:
  using Lanes = uint32_t __attribute__((vector_size(16)));
  using Floats = float __attribute__((vector_size(16)));

  static Lanes Splat(uint32_t x) { return Lanes{x, x, x, x}; }

  // Clang makes one operation of the four. Otherwise: swaps the halves of each byte, with their bits reversed by a
  // table, and then the bytes of each lane.
  static Lanes ReverseBits(Lanes x) {
#if defined(__clang__)
    return {__builtin_bitreverse32(x[0]), __builtin_bitreverse32(x[1]), __builtin_bitreverse32(x[2]),
            __builtin_bitreverse32(x[3])};
#else
    using Bytes = uint8_t __attribute__((vector_size(16)));
    constexpr Bytes kReversed{0, 8, 4, 12, 2, 10, 6, 14, 1, 9, 5, 13, 3, 11, 7, 15};
    const auto low = reinterpret_cast<Bytes>(x & 0x0f0f0f0fu), high = reinterpret_cast<Bytes>(x >> 4 & 0x0f0f0f0fu);
    const Bytes swapped = __builtin_shuffle(kReversed << 4, low) | __builtin_shuffle(kReversed, high);
    constexpr Bytes kBackwards{3, 2, 1, 0, 7, 6, 5, 4, 11, 10, 9, 8, 15, 14, 13, 12};
    return reinterpret_cast<Lanes>(__builtin_shuffle(swapped, kBackwards));
#endif
  }

  // A random Owen scrambling of numbers whose bits stand in reverse (Laine and Karras, constants by Vegdahl).
  static Lanes Scramble(Lanes x, Lanes seed) {
    x ^= x * 0x3d20adeau;
    x += seed;
    x *= seed >> 16 | 1;
    x ^= x * 0x05526c56u;
    return x ^ (x * 0x53a22864u);
  }

  // The generator matrix of the second dimension is Pascal's triangle modulo 2: bit i of the result sums the bits whose
  // positions contain i as a bit set.
  static Lanes SecondDimension(Lanes x) {
    x ^= (x & 0xaaaaaaaau) >> 1;
    x ^= (x & 0xccccccccu) >> 2;
    x ^= (x & 0xf0f0f0f0u) >> 4;
    x ^= (x & 0xff00ff00u) >> 8;
    return x ^ x >> 16;
  }

  static Floats ToUnit(Lanes x) {
    using Integers = int32_t __attribute__((vector_size(16)));
    return __builtin_convertvector(reinterpret_cast<Integers>(x >> 8), Floats) * 0x1p-24f;
  }

  uint32_t seed_ = 0;
  Lanes reversed_sample_{};
};

}  // namespace ccl
