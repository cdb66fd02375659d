#pragma once

namespace oidn {

// Channels are computed in groups of this size.
constexpr int kGroup = 16;

using Vector = float __attribute__((vector_size(4 * kGroup)));
using Integers = int __attribute__((vector_size(4 * kGroup)));
// Clang lowers the alignment only in a typedef.
typedef float LooseVector __attribute__((vector_size(4 * kGroup), aligned(4), may_alias));

inline LooseVector& VectorAt(float* values) { return *reinterpret_cast<LooseVector*>(values); }
inline const LooseVector& VectorAt(const float* values) { return *reinterpret_cast<const LooseVector*>(values); }

// Replaces x by its exponential, with a relative error of about 1e-5.
[[gnu::always_inline]] inline void Exponentiate(Vector& x) {
  constexpr float kLimit = 30;
  x = x < -kLimit ? Vector{} - kLimit : x > kLimit ? Vector{} + kLimit : x;
  x *= 1.44269504f;
  const Vector shifted = x + 0x1.8p23f;  // has the nearest whole number in its lowest bits
  const Vector f = x - (shifted - 0x1.8p23f);
  const Vector power =
      1 + f * (0.69314718f + f * (0.24022651f + f * (0.05550411f + f * (0.00961813f + f * 0.00133336f))));
  x = reinterpret_cast<Vector>(reinterpret_cast<Integers>(power) + (reinterpret_cast<Integers>(shifted) << 23));
}

}  // namespace oidn
