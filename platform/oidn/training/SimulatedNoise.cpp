#include "SimulatedNoise.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <vector>

#include "util/math.h"

namespace oidn::training {
namespace {

using ccl::float3;

constexpr int kSize = View::kSize;

// Row by row, of a collage.
using Points = std::vector<float3>;

// Light that only some of a point's paths find: a compound Poisson process.
struct Source {
  float3 color;
  float hits;          // expected at a point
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
void AddOutliers(Points& noisy, const Points& clean, Random& random) {
  const float brightness = random.LogRange(100, 1500);
  for (int i = static_cast<int>(random.LogRange(1, 40)); i > 0; --i) {
    const int point = random.Below(std::ssize(clean));
    noisy[point] += clean[point] * (brightness * random.Range(0.5f, 1.5f));
  }
}

using PixelFilter = std::array<float, kFilterPoints>;

// Mostly the product's default, a gaussian of 0.625 pixels. People can choose others.
PixelFilter PickPixelFilter(Random& random) {
  const float kind = random.Uniform();
  if (kind < 0.04f) return {0, 0, 0, 1, 0, 0, 0, 0};  // edges fall between pixels
  if (kind < 0.12f) return {0, 0, 0, 0.5f, 0.5f, 0, 0, 0};
  const float deviation = 2 * (kind < 0.17f ? random.Range(0.35f, 0.625f) : 0.625f);
  PixelFilter filter;
  for (int i = 0; i < kFilterPoints; ++i) {
    filter[i] = std::exp(-0.5f * ccl::sqr((static_cast<float>(i) - 0.5f * (kFilterPoints - 1)) / deviation));
  }
  const float sum = std::reduce(filter.begin(), filter.end());
  for (float& weight : filter) weight /= sum;
  return filter;
}

void Splat(const Points& points, const PixelFilter& filter, Node& picture) {
  for (int y = 0; y < kSize; ++y) {
    std::array<float3, kCollageSize> row{};
    for (int i = 0; i < kFilterPoints; ++i) {
      for (int x = 0; x < kCollageSize; ++x) row[x] += points[(2 * y + i) * kCollageSize + x] * filter[i];
    }
    for (int x = 0; x < kSize; ++x) {
      float3 sum{};
      for (int i = 0; i < kFilterPoints; ++i) sum += row[2 * x + i] * filter[i];
      std::ranges::copy(std::array{sum.x, sum.y, sum.z}, picture.At(x, y));
    }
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
  // Of a point. Half are long renders, which views are too dear for.
  const float samples = 0.25f * (random.Chance(0.5f) ? random.LogRange(4, 256) : random.LogRange(256, 100000));

  // The ambient light has a part that most paths find, one that few do, and fireflies.
  const Source common = MakeSource(random, 1, samples * random.LogRange(0.15f, 6));
  const Source rare = MakeSource(random, random.LogRange(0.05f, 2), samples * random.LogRange(0.03f, 0.6f));
  const Source fireflies =
      MakeSource(random, random.LogRange(0.003f, 0.6f), std::max(samples * random.LogRange(0.001f, 0.04f), 0.005f));
  const Source direct = MakeSource(random, random.LogRange(0.2f, 15), samples * random.LogRange(0.1f, 30));
  const float has_fireflies = random.Chance(0.7f) ? 1 : 0;

  Points clean(collage.points.size()), noisy(clean.size());
  for (std::size_t i = 0; i < clean.size(); ++i) {
    const CollagePoint& point = collage.points[i];
    const float hit_factor = 1 / (point.noisiness + 1e-6f);
    const float3 shade = point.albedo * point.ambient, lit = point.albedo * (point.direct * point.visibility);
    clean[i] = shade * (common.color + rare.color + fireflies.color * has_fireflies) + lit * direct.color;
    noisy[i] = shade * (common.Estimate(hit_factor, random) + rare.Estimate(hit_factor, random) +
                        fireflies.Estimate(hit_factor, random) * has_fireflies);
    if (!is_zero(lit)) noisy[i] += lit * direct.Estimate(hit_factor * (point.visibility + 1e-3f), random);
  }
  if (samples < 64 && random.Chance(0.12f)) AddOutliers(noisy, clean, random);

  Example example;
  const PixelFilter filter = PickPixelFilter(random);
  Splat(clean, filter, example.target);
  Splat(noisy, filter, example.noisy);
  Expose(example);
  return example;
}

}  // namespace oidn::training
