#include "Examples.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace oidn::training {
namespace {

// A picture and what it estimates, from other samples.
struct Estimates {
  Colors noisy, clean;
};

Estimates PickEstimates(const View& view, const CleanView& clean_view, bool is_shrunk, Random& random) {
  constexpr int kLast = View::kNumBatches - 1;
  const bool is_last = random.Chance(0.2f);
  const Colors& calm = is_last ? clean_view.from_many : clean_view.from_few;
  const Colors& other_calm = is_last ? clean_view.from_few : clean_view.from_many;
  const int num_noisy = is_shrunk && random.Chance(0.5f) ? kLast : 1 + random.Below(kLast);
  Colors noisy = is_last ? Average(view, kLast, kLast + 1) : Average(view, 0, num_noisy);
  // More samples than were taken have the same noise, only less.
  const auto add_noise = [&](const Colors& to, float share) {
    for (std::size_t i = 0; i < noisy.size(); ++i) noisy[i] = to[i] + share * (noisy[i] - calm[i]);
  };

  if (!is_shrunk) {
    if (random.Chance(0.2f)) add_noise(calm, random.Range(0.4f, 1));
    return {std::move(noisy), other_calm};
  }
  // Renders that are as good as finished: all that they show is there.
  if (random.Chance(0.25f)) {
    Colors truth = calm;
    for (std::size_t i = 0; i < truth.size(); ++i) truth[i] = (truth[i] + other_calm[i]) / 2;
    add_noise(truth, random.Range(0, 0.25f));
    return {std::move(noisy), std::move(truth)};
  }
  // Where the noise is low, fine detail counts that the clean estimate may have lost.
  return {std::move(noisy), is_last ? Average(view, 0, kLast) : Average(view, kLast, kLast + 1)};
}

// Makes all pixels more or less equally bright, so that things must be told apart by their hues.
void EvenOut(Estimates& estimates, float share) {
  Colors& clean = estimates.clean;
  for (std::size_t i = 0; i < clean.size(); i += 3) {
    const float gain = std::pow(0.5f / (clean[i] + clean[i + 1] + clean[i + 2] + 0.02f), share);
    for (std::size_t c = i; c < i + 3; ++c) {
      clean[c] *= gain;
      estimates.noisy[c] *= gain;
    }
  }
}

}  // namespace

Example MakeExample(const View& view, const CleanView& clean_view, Random& random) {
  // At half the size a picture has finer detail and less noise.
  const int scale = random.Chance(0.4f) ? 2 : 1, size = scale == 1 ? 112 : 64;
  Estimates estimates = PickEstimates(view, clean_view, scale == 2, random);
  if (random.Chance(0.2f)) EvenOut(estimates, random.Range(0.5f, 1));
  const int left = random.Below(View::kSize - size * scale + 1), top = random.Below(View::kSize - size * scale + 1);
  const bool is_mirrored = random.Chance(0.5f), is_upside_down = random.Chance(0.5f), is_turned = random.Chance(0.5f);
  std::array channels{0, 1, 2};
  std::swap(channels[0], channels[random.Below(3)]);
  std::swap(channels[1], channels[1 + random.Below(2)]);
  const float brightness = std::exp2(random.Range(-2.5f, 2.5f) + random.Range(-2.5f, 2.5f));

  Example example{Node(size, size, 4), Node(size, size, 4)};
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      int from_x = is_mirrored ? size - 1 - x : x, from_y = is_upside_down ? size - 1 - y : y;
      if (is_turned) std::swap(from_x, from_y);
      for (int part = 0; part < scale * scale; ++part) {
        const int px = left + from_x * scale + part % scale, py = top + from_y * scale + part / scale;
        for (int c = 0; c < 3; ++c) {
          const std::size_t i = (static_cast<std::size_t>(py) * View::kSize + px) * 3 + channels[c];
          const float share = brightness / static_cast<float>(scale * scale);
          example.noisy.At(x, y)[c] += share * estimates.noisy[i];
          example.clean.At(x, y)[c] += share * estimates.clean[i];
        }
      }
    }
  }
  return example;
}

}  // namespace oidn::training
