#include "SimulatedNoise.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "util/math.h"

namespace oidn::training {
namespace {

using ccl::float3;

constexpr int kSize = View::kSize;

// Light that only some of a pixel's paths find: a compound Poisson process.
struct Source {
  float3 color;
  float hits;          // expected in a pixel
  float spread;        // of the brightness of a hit, relative to its mean
  float color_spread;  // of each of its channels

  // Its mean is `color`.
  float3 Estimate(float hit_factor, Random& random) const {
    constexpr float kMany = 12;
    const float expected = hits * hit_factor;
    float count = expected, variance = (1 + spread * spread) / expected;
    if (expected < kMany) {
      count = static_cast<float>(random.Poisson(expected));
      if (count == 0) return {0, 0, 0};
      variance = spread * spread / count;
    }
    // Log-normal, with a mean of 1.
    const float shared = std::log(1 + variance), own = color_spread * color_spread / count;
    const float mean = std::sqrt(shared) * random.Normal() - (shared + own) / 2, deviation = std::sqrt(own);
    const auto channel = [&] { return std::exp(mean + deviation * random.Normal()); };
    return color * float3{channel(), channel(), channel()} * (count / expected);
  }
};

Source MakeSource(Random& random, float strength, float hits) {
  return {random.Color(1, 1, random.Range(0, 0.85f)) * strength, hits, random.Range(0.2f, 1.3f),
          random.LogRange(0.05f, 0.6f)};
}

// Light that hardly any path finds would make blotches if it were spread, so the target goes without it.
void AddOutliers(Example& example, Random& random) {
  const float brightness = random.LogRange(40, 400);
  for (int i = static_cast<int>(random.LogRange(1, 40)); i > 0; --i) {
    const int x = random.Below(kSize), y = random.Below(kSize);
    const float gain = brightness * random.Range(0.5f, 1.5f);
    for (int c = 0; c < 3; ++c) example.noisy.At(x, y)[c] += gain * example.target.At(x, y)[c];
  }
}

// As the denoiser does it: the geometric mean becomes a middle grey.
void Expose(Example& example) {
  float sum = 0;
  for (int i = 0; i < kSize * kSize; ++i) {
    const float* color = example.target.At(i % kSize, i / kSize);
    sum += std::log((color[0] + color[1] + color[2]) / 3 + 1e-6f);
  }
  const float exposure = 0.18f / std::exp(sum / (kSize * kSize));
  for (float& value : example.noisy.values) value *= exposure;
  for (float& value : example.target.values) value *= exposure;
}

}  // namespace

Example SimulateRender(const Collage& collage, Random& random) {
  const float samples = random.Chance(0.72f) ? random.LogRange(8, 256) : random.LogRange(4, 32000);

  // The ambient light has a part that most paths find, one that few do, and fireflies.
  const Source common = MakeSource(random, 1, samples * random.LogRange(0.15f, 6));
  const Source rare = MakeSource(random, random.LogRange(0.05f, 2), samples * random.LogRange(0.03f, 0.6f));
  const Source fireflies =
      MakeSource(random, random.LogRange(0.003f, 0.6f), std::max(samples * random.LogRange(0.001f, 0.04f), 0.02f));
  const Source direct = MakeSource(random, random.LogRange(0.2f, 15), samples * random.LogRange(0.1f, 30));
  const float has_fireflies = random.Chance(0.7f) ? 1 : 0;

  Example example;
  for (int i = 0; i < kSize * kSize; ++i) {
    const CollagePixel& pixel = collage[i];
    const float hit_factor = 1 / (pixel.noisiness + 1e-6f);
    const float3 target =
        pixel.ambient * (common.color + rare.color + fireflies.color * has_fireflies) + pixel.direct * direct.color;
    const float3 noisy = pixel.ambient * (common.Estimate(hit_factor, random) + rare.Estimate(hit_factor, random) +
                                          fireflies.Estimate(hit_factor, random) * has_fireflies) +
                         pixel.direct * direct.Estimate(hit_factor * (pixel.visibility + 1e-3f), random);
    std::ranges::copy(std::array{target.x, target.y, target.z}, example.target.At(i % kSize, i / kSize));
    std::ranges::copy(std::array{noisy.x, noisy.y, noisy.z}, example.noisy.At(i % kSize, i / kSize));
  }

  // The samples of a pixel are stratified, but not evenly spread around its middle: edges are ragged.
  const float jitter = 0.5f * std::pow(samples, -0.7f);
  for (int y = 0; y < kSize; ++y) {
    for (int x = 0; x < kSize; ++x) {
      const float *left = example.target.At(std::max(x - 1, 0), y),
                  *right = example.target.At(std::min(x + 1, kSize - 1), y);
      const float *up = example.target.At(x, std::max(y - 1, 0)),
                  *down = example.target.At(x, std::min(y + 1, kSize - 1));
      const float dx = jitter * random.Normal(), dy = jitter * random.Normal();
      for (int c = 0; c < 3; ++c) {
        const float change =
            (dx * (right[c] - left[c]) + dy * (down[c] - up[c])) / (example.target.At(x, y)[c] + 1e-6f);
        example.noisy.At(x, y)[c] *= 1 + std::clamp(change, -0.9f, 0.9f);
      }
    }
  }
  if (samples < 256 && random.Chance(0.12f)) AddOutliers(example, random);
  Expose(example);
  return example;
}

}  // namespace oidn::training
