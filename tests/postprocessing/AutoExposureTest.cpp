/*
 * Checks the exposure that metering finds for a frame, by running frames through Chain and reading
 * AutoExposureResult from the world. A result arrives late: one frame measures and the next takes
 * the result, so a new picture needs two calls of RunFrame before its exposure can be read. The
 * last test skips the frames and gives a histogram to the averaging function directly.
 */
#include <cmath>

#include "Chain.h"
#include "postprocessing/Metering.h"
#include "world/rendering/PostProcessing.h"

namespace postprocessing {
namespace {

class AutoExposure : public Chain {
 protected:
  // The exposure that one measurement of an even frame gives.
  std::optional<float> Meter(float brightness) {
    Publish({40, 20}, std::vector<Light>(800, {brightness, brightness, brightness}));
    RunFrame();  // measures
    RunFrame();  // takes the result
    return world_.ctx().get<world::AutoExposureResult>().exposure;
  }
};

// A bin is 0.27 stops wide.
constexpr float kBin = 0.14f;

TEST_F(AutoExposure, BringsTheSubjectToMiddleGrey) {
  Set(world::AutoExposureData{.enabled = true});
  EXPECT_NEAR(Meter(0.18f).value(), 0, kBin);
  // Sixteen times the brightness is four stops, so the exposure is -4.
  EXPECT_NEAR(Meter(0.18f * 16).value(), -4, kBin);
  // Black has no logarithm; the exposure stops at a finite limit.
  EXPECT_NEAR(Meter(0).value(), 10.74, 0.01);

  Set(world::AutoExposureData{.enabled = true, .compensation = -3});
  // An eighth of middle grey asks for +3 stops, which the compensation of -3 cancels.
  EXPECT_NEAR(Meter(0.18f / 8).value(), 0, kBin);
}

TEST_F(AutoExposure, FollowsSmallChangesSlowly) {
  Set(world::AutoExposureData{.enabled = true});
  const float before = Meter(0.18f).value();
  // Twice the light asks for -1 stop, but the first step covers only 0.03 to 0.1 of it.
  const float after = Meter(0.36f).value();
  EXPECT_LT(after, before - 0.03f);
  EXPECT_GT(after, before - 0.1f);

  // And all the way, though no further picture comes.
  const auto& result = world_.ctx().get<world::AutoExposureResult>();
  // No Publish here: the remaining way has to be covered by frames alone, after which metering
  // reports that it is done.
  for (int frame = 0; frame < 120; ++frame) RunFrame();
  EXPECT_NEAR(result.exposure.value(), -1, kBin);
  EXPECT_FALSE(result.metering);
}

TEST_F(AutoExposure, TakesACompensationAtOnceOnAFinishedRender) {
  Set(world::AutoExposureData{.enabled = true});
  const float before = Meter(0.18f).value();
  Set(world::AutoExposureData{.enabled = true, .compensation = 1});
  // One frame is enough, and the whole stop arrives without the gradual approach.
  RunFrame();
  EXPECT_FLOAT_EQ(world_.ctx().get<world::AutoExposureResult>().exposure.value(), before + 1);
}

TEST_F(AutoExposure, GivesWayToTheManualExposureWhenOff) {
  Set(world::ToneMappingData{.exposure = 2, .tonemap_operator_type = world::ToneMappingOperator::kLinear});
  EXPECT_EQ(Meter(0.25f), std::nullopt);
  // The manual exposure applies: 0.25 * 2^2 = 1, which is white.
  EXPECT_EQ(Show().front().x, 255);

  Set(world::AutoExposureData{.enabled = true});
  RunFrame();
  EXPECT_LT(Show().front().x, 130);  // middle grey is 118

  Set(world::AutoExposureData{.enabled = false});
  EXPECT_EQ(Show().front().x, 255);
}

TEST_F(AutoExposure, LeavesOutPixelsThatAreNoNumbers) {
  const float nan = std::numeric_limits<float>::quiet_NaN();
  std::vector<Light> frame(100, {0.18f, 0.18f, 0.18f});
  // Counted as dark, these 60 pixels would reach past the 40 percent that are left out and pull
  // the average down.
  std::fill_n(frame.begin(), 60, Light{nan, nan, nan});
  Set(world::AutoExposureData{.enabled = true});
  Publish({10, 10}, frame);
  RunFrame();
  RunFrame();
  EXPECT_NEAR(world_.ctx().get<world::AutoExposureResult>().exposure.value(), 0, kBin);
}

TEST(Metering, AveragesBetweenItsPercentiles) {
  Histogram histogram{};
  // Without pixels the result is middle grey, which means no change of exposure, and nothing is
  // divided by zero.
  EXPECT_FLOAT_EQ(detail::ComputeHistogramPercentileAverage(histogram, 0, 0.4f, 0.97f), 0.18f);

  // The dark 40 and the bright 3 of 100 pixels don't count: what stays is 28 in bin 50 and 29 in bin 60.
  histogram[0] = 40;
  histogram[50] = 28;
  histogram[60] = 30;
  histogram[127] = 2;
  // Bins count by their centres, hence the halves. Up to the 97th pixel, 97 - 40 - 28 = 29 of the
  // 30 in bin 60 count. The mean is about 55.59, and the logarithm -10 + 0.1875 * 55.59 = 0.42.
  const double mean_bin = (50.5 * 28 + 60.5 * 29) / 57;
  EXPECT_NEAR(std::log(detail::ComputeHistogramPercentileAverage(histogram, 100, 0.4f, 0.97f)), -10 + 0.1875 * mean_bin,
              1e-4);
}

}  // namespace
}  // namespace postprocessing
