/*
 * Compiles the loops of Kernels.inl once for the baseline and, on x86-64, again for AVX2 and
 * AVX-512, each in a namespace of its own with its own constants. At run time the processor is
 * asked what it supports, and GetKernels keeps the first match.
 */
#include "Kernels.h"

#include <algorithm>

namespace oidn {

namespace baseline {
constexpr int kLanes = 4, kSums = 12, kMostPixels = 6;
#include "Kernels.inl"
}  // namespace baseline

#if defined(__x86_64__)

// What stands between the two is compiled for a later processor than the rest.
#define PRAGMA(text) _Pragma(#text)
#if defined(__clang__)
#define BEGIN_TARGET(features) PRAGMA(clang attribute push(__attribute__((target(features))), apply_to = function))
#define END_TARGET PRAGMA(clang attribute pop)
#else
#define BEGIN_TARGET(features) PRAGMA(GCC push_options) PRAGMA(GCC target(features))
#define END_TARGET PRAGMA(GCC pop_options)
#endif

BEGIN_TARGET("avx2,fma")
namespace avx2 {
constexpr int kLanes = 8, kSums = 12, kMostPixels = 6;
#include "Kernels.inl"
}  // namespace avx2
END_TARGET

BEGIN_TARGET("avx512f,avx512bw,avx512dq,avx512vl,fma")
namespace avx512 {
constexpr int kLanes = 16, kSums = 24, kMostPixels = 8;
#include "Kernels.inl"
}  // namespace avx512
END_TARGET

#endif

std::vector<Kernels> GetAllKernels() {
  std::vector<Kernels> result;
#if defined(__x86_64__)
  if (__builtin_cpu_supports("avx512f") && __builtin_cpu_supports("avx512bw") && __builtin_cpu_supports("avx512dq") &&
      __builtin_cpu_supports("avx512vl")) {
    result.push_back({avx512::Convolve, avx512::Filter});
  }
  // Both features that this copy is compiled with must be there, or it could hit an unknown
  // instruction.
  if (__builtin_cpu_supports("avx2") && __builtin_cpu_supports("fma")) {
    result.push_back({avx2::Convolve, avx2::Filter});
  }
#endif
  // Needs no check, so the list is never empty.
  result.push_back({baseline::Convolve, baseline::Filter});
  return result;
}

const Kernels& GetKernels() {
  static const Kernels kernels = GetAllKernels().front();
  return kernels;
}

}  // namespace oidn
