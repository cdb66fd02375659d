#pragma once

#include <array>
#include <cstdint>

#include "util/math.h"

namespace ccl {

// A distribution of directions: a histogram over the sphere, which is unfolded to a square as an octahedron is
// (Engelhardt and Dachsbacher, 2008). It needs no trigonometry, reads two cache lines for a sample, and keeps
// stratified points stratified.
class alignas(64) DirectionMap {
 public:
  static constexpr int kSide = 32, kBins = kSide * kSide;
  using Values = std::array<float, kBins>;

  static uint16_t BinOf(float3 direction) {
    const float scale = 1 / Norm1(direction);
    const float2 place = Fold({direction.x * scale, direction.y * scale}, direction.z);
    const auto index = [](float x) { return std::clamp(static_cast<int>((x + 1) * (kSide / 2)), 0, kSide - 1); };
    return static_cast<uint16_t>(index(place.y) * kSide + index(place.x));
  }

  static const Values& SolidAngles() {
    static const Values angles = [] {
      Values result;
      for (int bin = 0; bin < kBins; ++bin) {
        result[bin] =
            BinSize(DirectionAt(static_cast<float>(bin % kSide) + 0.5f, static_cast<float>(bin / kSide) + 0.5f));
      }
      return result;
    }();
    return angles;
  }

  // Each bin gets a chance in proportion to its value; those with next to nothing get none. Some must be positive.
  void Set(const Values& values) {
    float sums[kSide];
    for (int row = 0; row < kSide; ++row) sums[row] = columns_[row].Set(&values[row * kSide]);
    rows_.Set(sums);
  }

  float3 Sample(float2 u, float& pdf) const {
    const int row = rows_.Find(u.y), column = columns_[row].Find(u.x);
    const float3 direction = DirectionAt(static_cast<float>(column) + u.x, static_cast<float>(row) + u.y);
    pdf = rows_.Chance(row) * columns_[row].Chance(column) / BinSize(direction);
    return direction;
  }

  float Pdf(float3 direction) const {
    const unsigned bin = BinOf(direction), row = bin / kSide;
    return rows_.Chance(row) * columns_[row].Chance(bin % kSide) / BinSize(direction);
  }

 private:
  class Cdf {
   public:
    // Returns the sum.
    float Set(const float* values) {
      float total = 0, sum = 0;
      for (int i = 0; i < kSide; ++i) total += values[i];
      for (int i = 0; i < kSide; ++i) {
        sum += values[i];
        ends_[i] = total > 0 ? static_cast<int16_t>(sum / total * kOne + 0.5f) : kOne;
      }
      ends_[kSide - 1] = kOne;
      return total;
    }

    // What is left of `pick` comes back evenly spread again.
    int Find(float& pick) const {
      const auto target = static_cast<int16_t>(std::min(static_cast<int>(pick * kOne), kOne - 1));
      int16_t index = 0;
#pragma GCC unroll 1  // or it isn't vectorised
      for (const int16_t end : ends_) index += end <= target;
      pick = (pick * kOne - static_cast<float>(Begin(index))) / static_cast<float>(ends_[index] - Begin(index));
      return index;
    }

    float Chance(int index) const { return static_cast<float>(ends_[index] - Begin(index)) * (1.0f / kOne); }

   private:
    static constexpr int16_t kOne = 32767;
    int Begin(int index) const { return index > 0 ? ends_[index - 1] : 0; }

    int16_t ends_[kSide];
  };

  static float Norm1(float3 v) { return std::abs(v.x) + std::abs(v.y) + std::abs(v.z); }

  // The lower half lies in the corners of the square.
  static float2 Fold(float2 p, float z) {
    const float depth = z < 0 ? 1.0f : 0.0f;
    return {mix(p.x, std::copysign(1 - std::abs(p.y), p.x), depth),
            mix(p.y, std::copysign(1 - std::abs(p.x), p.y), depth)};
  }

  static float3 DirectionAt(float column, float row) {
    const float2 place{column * (2.0f / kSide) - 1, row * (2.0f / kSide) - 1};
    const float z = 1 - std::abs(place.x) - std::abs(place.y);
    const float2 folded = Fold(place, z);
    return normalize(float3{folded.x, folded.y, z});
  }

  // The solid angle of a bin, if it were stretched everywhere as it is in this direction.
  static float BinSize(float3 direction) {
    const float norm = Norm1(direction);
    return norm * norm * norm * (4.0f / kBins);
  }

  Cdf rows_;
  Cdf columns_[kSide];
};

}  // namespace ccl
