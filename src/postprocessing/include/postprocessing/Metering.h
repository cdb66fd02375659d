#pragma once

#include <array>
#include <cstdint>

#include "world/rendering/PathTraceOutput.h"

// The arithmetic of the exposure meter.
namespace postprocessing {

// The luminance that a well exposed subject has on average.
inline constexpr float kMiddleGrey = 0.18f;

// Natural logarithms of luminance, counted in bins of equal width.
inline constexpr int kHistogramBins = 128;
inline constexpr float kLogLuminanceMin = -10;
inline constexpr float kLogLuminanceMax = 14;
using Histogram = std::array<std::uint32_t, kHistogramBins>;

namespace detail {

// Before the first sample a frame is black.
bool CanMeterFrame(const world::PathTraceOutputStats& stats);

// The geometric mean of the luminances between two percentiles (0 to 1). Middle grey when there are none.
float ComputeHistogramPercentileAverage(const Histogram& histogram, int total, float low, float high);

}  // namespace detail
}  // namespace postprocessing
