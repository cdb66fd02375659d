#pragma once

#include <array>

#include "kernel/scene_data.h"

namespace ccl {

// Says where a pixel's samples lie and how much they count in the pixels around. A gaussian filter covers several
// pixels, and a path is as good a sample of each of them: to splat it on all gives the same picture in the limit, with
// about a quarter of the variance. Other filters are importance sampled, and their samples stay in their pixel.
class PixelFilter {
 public:
  static constexpr int kMostReach = 2;
  using Weights = std::array<float, 2 * kMostReach + 1>;

  explicit PixelFilter(const FilmData& film = {});

  // How many pixels to each side get something of a sample: 0 or kMostReach.
  int reach() const { return reach_; }

  // From the middle of the pixel to its sample. `place` also decides the weights.
  float2 Offset(float2 place, float2 scatter) const;

  // Along one axis, for that coordinate of `place`. Only for a filter that has a reach.
  const Weights& WeightsAt(float place) const { return weights_[static_cast<int>(place * kPlaces)]; }

 private:
  static constexpr int kPlaces = 128;

  int reach_ = 0;
  float box_width_ = 0;  // over which `place` spreads the samples
  float deviation_ = 0;  // with which `scatter` does
  std::array<Weights, kPlaces> weights_{};
};

}  // namespace ccl
