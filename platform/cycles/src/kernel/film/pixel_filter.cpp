#include "kernel/film/pixel_filter.h"

#include <algorithm>
#include <cmath>

#include "kernel/sampling/warp.h"

namespace ccl {
namespace {

// Deviations in pixels. A narrower gaussian has little to share; the widest is four deviations from the end of the
// reach.
constexpr float kNarrowestSplat = 0.35f, kWidestSplat = 0.25f * (PixelFilter::kMostReach + 0.5f);

}  // namespace

PixelFilter::PixelFilter(const FilmData& film) {
  if (film.filter == FilterType::kBox) {
    box_width_ = film.filter_width;
    return;
  }
  deviation_ = 0.25f * film.filter_width;
  if (!(deviation_ >= kNarrowestSplat)) return;

  // Two gaussians make a wider one: what the splat can't reach is left to the place of the sample.
  const float splat = std::min(deviation_, kWidestSplat);
  deviation_ = safe_sqrt(sqr(deviation_) - sqr(splat));
  box_width_ = 1;
  reach_ = kMostReach;
  for (int i = 0; i < kPlaces; ++i) {
    const float offset = (static_cast<float>(i) + 0.5f) / kPlaces - 0.5f;
    for (int pixel = -kMostReach; pixel <= kMostReach; ++pixel) {
      weights_[i][pixel + kMostReach] = std::exp(-0.5f * sqr((static_cast<float>(pixel) - offset) / splat));
    }
  }
}

float2 PixelFilter::Offset(float2 place, float2 scatter) const {
  const float2 offset = (place - float2{0.5f, 0.5f}) * box_width_;
  if (!(deviation_ > 0)) return offset;
  return offset + UnitToCircle(scatter.y) * (deviation_ * std::sqrt(-2 * std::log(1 - scatter.x)));
}

}  // namespace ccl
