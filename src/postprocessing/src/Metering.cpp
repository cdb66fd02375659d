/*
 * Condenses a histogram of log luminance into one average luminance, and tells whether a frame has
 * any samples to meter.
 */
#include "postprocessing/Metering.h"

#include <algorithm>
#include <cmath>

namespace postprocessing::detail {
namespace {

constexpr float kBinWidth = (kLogLuminanceMax - kLogLuminanceMin) / kHistogramBins;

}  // namespace

bool CanMeterFrame(const world::PathTraceOutputStats& stats) { return stats.samples != 0; }

// Averages the logarithms of the pixels ranked between low and high, taking each at the middle of
// its bin. With bins of 60 and 40 pixels and a range of 0.5 to 0.75, ranks 50 to 75 count: 10 from
// the first and 15 from the second.
float ComputeHistogramPercentileAverage(const Histogram& histogram, int total, float low, float high) {
  const auto first = static_cast<std::int64_t>(std::floor(static_cast<float>(total) * low));
  const auto last = static_cast<std::int64_t>(std::floor(static_cast<float>(total) * high));
  double sum = 0;
  std::int64_t counted = 0;
  std::int64_t seen = 0;
  for (int i = 0; i < kHistogramBins; ++i) {
    const std::int64_t start = std::max(seen, first);
    seen += histogram[static_cast<std::size_t>(i)];
    const std::int64_t inside = std::min(seen, last) - start;
    if (inside < 1) continue;
    sum += static_cast<double>(kLogLuminanceMin + (static_cast<float>(i) + 0.5f) * kBinWidth) *
           static_cast<double>(inside);
    counted += inside;
  }
  return counted == 0 ? kMiddleGrey : std::exp(static_cast<float>(sum / static_cast<double>(counted)));
}

}  // namespace postprocessing::detail
