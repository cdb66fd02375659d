/*
 * Compares each set of kernels that GetAllKernels returns with plain reference loops written out
 * in the tests. Both tests feed the same pseudo-random numbers to a kernel and to the loop, and
 * allow for small rounding differences.
 */
#include "Kernels.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

namespace oidn {
namespace {

std::vector<float> MakeNumbers(std::size_t count) {
  // The fixed seed makes each call begin the same sequence, so a shorter vector equals the start
  // of a longer one.
  std::mt19937 random(1);
  std::vector<float> numbers(count);
  std::ranges::generate(numbers, [&] { return std::uniform_real_distribution<float>(-1, 1)(random); });
  return numbers;
}

TEST(Kernels, ConvolveAlikeOnAllProcessors) {
  constexpr int kWidth = 35, kIn = 5, kOut = 80, kTaps = 3;
  const auto input = MakeNumbers((kWidth + kTaps) * kIn), weights = MakeNumbers(kTaps * kIn * kOut);
  const auto bias = MakeNumbers(kOut);
  // Each tap starts one pixel later in the same row. At x the taps together cover 15 consecutive
  // floats from x * kIn on, which lets the loop below use a single index k for tap and channel.
  const float* const taps[kTaps] = {&input[0], &input[kIn], &input[2 * kIn]};

  for (const Kernels& kernels : GetAllKernels()) {
    std::vector<float> output(kWidth * kOut);
    kernels.convolve({.num_taps = kTaps,
                      .inputs = taps,
                      .in_channels = kIn,
                      .weights = weights.data(),
                      .bias = bias.data(),
                      .relu = true,
                      .output = output.data(),
                      .out_channels = kOut,
                      .width = kWidth});
    for (int i = 0; i < kWidth * kOut; ++i) {
      const int x = i / kOut, channel = i % kOut;
      float expected = bias[channel];
      for (int k = 0; k < kTaps * kIn; ++k) expected += input[x * kIn + k] * weights[k * kOut + channel];
      ASSERT_NEAR(output[i], std::max(expected, 0.0f), 1e-5f) << x << " " << channel;
    }
  }
}

TEST(Kernels, FilterAlikeOnAllProcessors) {
  constexpr int kCount = 7;
  auto logits = MakeNumbers(kCount * kLogits);
  for (float& value : logits) value *= 5;
  const auto numbers = MakeNumbers(kWindow * (kCount + kWindow) * 4);
  std::vector<Pixel> pixels;
  for (std::size_t i = 0; i < numbers.size(); i += 4) {
    // The fourth value lies between 0.5 and 2.5. It is the confidence that the result is divided
    // by, so it must stay well above zero.
    pixels.push_back(Pixel{numbers[i], numbers[i + 1], numbers[i + 2], 1.5f + numbers[i + 3]});
  }

  for (const Kernels& kernels : GetAllKernels()) {
    std::vector<Pixel> output(kCount);
    FilterRow row{.logits = logits.data(), .output = output.data(), .count = kCount};
    for (int y = 0; y < kWindow; ++y) row.window[y] = &pixels[y * (kCount + kWindow)];
    kernels.filter(row);

    for (int x = 0; x < kCount; ++x) {
      float sum = 0, confidence = 0;
      for (int i = 0; i < kWindowArea; ++i) {
        // Subtracting the middle logit scales all weights alike, which cancels out in sum /
        // confidence but keeps the exponentials in a moderate range.
        const float weight = std::exp(logits[x * kLogits + i] - logits[x * kLogits + kWindowArea / 2]);
        const Pixel pixel = pixels[i / kWindow * (kCount + kWindow) + x + i % kWindow];
        sum += weight * pixel[0];
        confidence += weight * pixel[3];
      }
      EXPECT_NEAR(output[x][0], sum / confidence, 1e-4f);
      // The blend logit is passed on untouched, hence the exact comparison.
      EXPECT_EQ(output[x][3], logits[x * kLogits + kBlendLogit]);
    }
  }
}

}  // namespace
}  // namespace oidn
