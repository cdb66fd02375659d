/*
 * Checks when IsPassDue calls for another denoising pass. The first test runs a table in which
 * time and samples both have to suffice, the second the cases that need no waiting. The clock is
 * handed in, so no test depends on real time.
 */
#include "denoise/DenoisePolicy.h"

#include <gtest/gtest.h>

#include "world/rendering/PathTraceOutput.h"

namespace denoise {
namespace {

using namespace std::chrono_literals;

TEST(DenoisePolicy, WaitsForTimeAndSamples) {
  struct Case {
    const char* what;
    std::uint32_t denoised_samples;
    std::chrono::milliseconds last_duration, elapsed;
    std::uint64_t samples;
    bool is_due;
  };
  for (const Case& frame : {
           // The gain has to reach half the denoised samples or the step of 16, whichever is more:
           // 50 after 100 samples, but 16 rather than 10 after 20. The wait is 1000 ms, or the
           // length of the last pass if that took longer.
           Case{"half as many again", 100, 10ms, 1s, 150, true},
           Case{"less than half as many again", 100, 10ms, 1s, 149, false},
           Case{"at least the step", 20, 10ms, 1s, 36, true},
           Case{"less than the step", 20, 10ms, 1s, 35, false},
           Case{"within the interval", 20, 10ms, 999ms, 500, false},
           Case{"after a slow pass", 20, 3s, 2999ms, 500, false},
           Case{"long after a slow pass", 20, 3s, 3s, 500, true},
       }) {
    const std::chrono::steady_clock::time_point finish(100s);
    const LastPass last{1, frame.denoised_samples, finish, frame.last_duration};
    const world::PathTraceOutputStats stats{.scene_update_level = 1, .samples = frame.samples, .target_samples = 1000};
    EXPECT_EQ(IsPassDue({1000, 16}, last, stats, false, finish + frame.elapsed), frame.is_due) << frame.what;
  }
}

TEST(DenoisePolicy, DoesNotWaitWhenNothingBetterComes) {
  // No time has passed since this pass and 501 is only one sample more, so neither time nor
  // samples can make the next one due.
  const LastPass last{1, 500, {}, 0ns};
  const auto is_due = [&](std::uint32_t level, std::uint64_t samples, bool is_paused) {
    return IsPassDue({1000, 16}, last, {.scene_update_level = level, .samples = samples, .target_samples = 510},
                     is_paused, {});
  };
  EXPECT_FALSE(is_due(1, 501, false));
  EXPECT_TRUE(is_due(1, 501, true));
  EXPECT_TRUE(is_due(1, 510, false));
  EXPECT_TRUE(is_due(2, 16, false));
}

}  // namespace
}  // namespace denoise
