#include "Loss.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstddef>
#include <vector>

namespace oidn::training {
namespace {

// How much a change of light shows on a screen: roughly the slope of a tone curve with gamma.
float Visibility(float light) { return 0.5f / (std::sqrt(std::abs(light) + 0.01f) * (1 + std::abs(light))); }

}  // namespace

// A relative L2 loss as in Noise2Noise (Lehtinen et al., 2018). It is linear in the target and weighted by the result,
// which counts as a constant, so its minimum is the mean of the targets however noisy they are. An L1 loss, or one
// after tone mapping, would find something darker.
float ComputeLoss(Node& denoised, const Node& noisy, const Node& target) {
  const int width = denoised.width, height = denoised.height;
  const auto index = [width](int x, int y, int c) { return (static_cast<std::size_t>(y) * width + x) * 3 + c; };
  const auto for_each_value = [&](const auto& function) {
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        for (int c = 0; c < 3; ++c) function(x, y, c);
      }
    }
  };

  std::vector<float> errors(index(0, height, 0));
  float removed = 0;
  for_each_value([&](int x, int y, int c) {
    const float value = denoised.At(x, y)[c], visibility = Visibility(value);
    errors[index(x, y, c)] = std::clamp(visibility * (value - target.At(x, y)[c]), -2.0f, 2.0f);
    const float change = visibility * (value - noisy.At(x, y)[c]);
    removed += std::min(change * change, 0.25f);
  });
  // The errors of a long render are small, and must not be drowned by those of short ones.
  const auto count = static_cast<float>(errors.size());
  const float weight = 1 / (count * std::pow(std::sqrt(removed / count) + 0.001f, 1.3f));

  // Blotches catch the eye more than their squared error says, so the means of blocks count too.
  float loss = 0;
  for (const int block : {1, 4, 16}) {
    std::vector<float> means(errors.size());
    const int shift = std::countr_zero(static_cast<unsigned>(block));
    const auto mean_at = [&](int x, int y, int c) -> float& { return means[index(x >> shift, y >> shift, c)]; };
    const float share = 1 / static_cast<float>(block * block);
    for_each_value([&](int x, int y, int c) { mean_at(x, y, c) += share * errors[index(x, y, c)]; });
    for_each_value([&](int x, int y, int c) {
      const float mean = mean_at(x, y, c);
      loss += weight * mean * mean;
      denoised.GradientAt(x, y)[c] += 2 * weight * mean;
    });
  }
  for_each_value([&](int x, int y, int c) { denoised.GradientAt(x, y)[c] *= Visibility(denoised.At(x, y)[c]); });
  return loss;
}

}  // namespace oidn::training
