/*
 * Turns the renders of a view into training pairs. SplitRenders averages separate renders into a
 * noisy input and a target, and Augment varies such a pair, treating both pictures alike so that
 * they still match.
 */
#include "Examples.h"

#include <array>
#include <cmath>
#include <utility>

#include "Half.h"
#include "Highlights.h"

namespace oidn::training {

constexpr int kSize = View::kSize;

Example SplitRenders(const View& view, Random& random) {
  // One render, and some of the shorter ones unless it is the longest: the target keeps half of the samples or more.
  const int first = random.Chance(0.2f) ? 0 : 1 + random.Below(random.Chance(0.7f) ? 2 : View::kNumRenders - 1);
  std::array<bool, View::kNumRenders> is_input;
  int input_samples = 0, target_samples = 0;
  for (int i = 0; i < View::kNumRenders; ++i) {
    // No render goes to both sides, so their samples stay separate.
    is_input[i] = i == first || (first > 0 && i > first && random.Chance(0.3f));
    (is_input[i] ? input_samples : target_samples) += view.samples[i];
  }

  Example example;
  for (int i = 0; i < View::kNumRenders; ++i) {
    Node& mean = is_input[i] ? example.noisy : example.target;
    // Weighting by samples gives the mean of all samples on that side: renders of 10 and 30 count
    // 0.25 and 0.75.
    const float share =
        static_cast<float>(view.samples[i]) / static_cast<float>(is_input[i] ? input_samples : target_samples);
    for (int y = 0; y < kSize; ++y) {
      for (int x = 0; x < kSize; ++x) {
        for (int c = 0; c < 3; ++c) mean.At(x, y)[c] += share * HalfToFloat(view.renders[i][y][x][c]);
      }
    }
  }
  return example;
}

Example Augment(const Example& example, Random& random) {
  const bool is_mirrored = random.Chance(0.5f), is_upside_down = random.Chance(0.5f), is_turned = random.Chance(0.5f);
  std::array channels{0, 1, 2};
  // These two swaps reach all six orders of the channels, each equally often.
  std::swap(channels[0], channels[random.Below(3)]);
  std::swap(channels[1], channels[1 + random.Below(2)]);
  // The sum of two draws favours small changes, yet spans factors from 1/16 to 16.
  const float exposure = std::exp2(random.Range(-2, 2) + random.Range(-2, 2));
  const float tint = random.Chance(0.7f) ? 0.2f : 1;
  std::array<float, 3> gains;
  for (float& gain : gains) gain = exposure * std::exp2(random.Range(-tint, tint));

  Example result;
  for (int y = 0; y < kSize; ++y) {
    for (int x = 0; x < kSize; ++x) {
      int from_x = is_mirrored ? kSize - 1 - x : x, from_y = is_upside_down ? kSize - 1 - y : y;
      // Swapping the coordinates stays in bounds only because the pictures are square.
      if (is_turned) std::swap(from_x, from_y);
      for (const auto picture : {&Example::noisy, &Example::target}) {
        Pixel color{};
        for (int c = 0; c < 3; ++c) color[c] = gains[c] * (example.*picture).At(from_x, from_y)[channels[c]];
        // Applied after the gains, so it acts on the final exposure.
        color = LimitHighlight(color);
        for (int c = 0; c < 3; ++c) (result.*picture).At(x, y)[c] = color[c];
      }
    }
  }
  return result;
}

}  // namespace oidn::training
