#include "Examples.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <numbers>
#include <utility>

#include "Half.h"
#include "PathTracer.h"

namespace oidn::training {
namespace {

constexpr int kSize = 128;

// Samples a pixel of independent renders. The first ones together make the noisy picture, the others its target.
constexpr std::array kBatches{1, 1, 2, 4, 8, 16, 64};
constexpr int kNumBatches = static_cast<int>(kBatches.size());

Vec RenderPixel(const Scene& scene, int x, int y, int num_samples, Random& random) {
  Vec sum;
  for (int i = 0; i < num_samples; ++i) {
    const float r = scene.filter_sigma * std::sqrt(-2 * std::log(1 - random.Uniform()));
    const float phi = 2 * std::numbers::pi_v<float> * random.Uniform();
    const float px = (static_cast<float>(x) + 0.5f + r * std::cos(phi)) * 2 / kSize - 1;
    const float py = 1 - (static_cast<float>(y) + 0.5f + r * std::sin(phi)) * 2 / kSize;
    const Vec direction = Normalize(scene.forward + scene.right * px + scene.up * py);
    const Vec light = EstimateRadiance(scene, scene.eye, direction, random);
    if (std::isfinite(Luminance(light))) sum = sum + light;
  }
  return sum * (1 / static_cast<float>(num_samples));
}

// Brings the middle tones to where a photographer would have them; 0 for a dark scene.
float FindExposure(const Scene& scene, Random& random) {
  constexpr int kStep = 10, kMinLit = 80;
  double sum = 0;
  int num_lit = 0;
  for (int y = 0; y < kSize; y += kStep) {
    for (int x = 0; x < kSize; x += kStep) {
      const float brightness = Luminance(RenderPixel(scene, x, y, 8, random));
      if (brightness <= 1e-5f) continue;
      sum += std::log(brightness);
      ++num_lit;
    }
  }
  return num_lit < kMinLit ? 0 : 0.18f / static_cast<float>(std::exp(sum / num_lit));
}

}  // namespace

void Examples::Render(std::uint64_t seed, RTCDevice device) {
  Random random(seed);
  const Scene scene = MakeRandomScene(random, device);
  const float exposure = FindExposure(scene, random);
  if (exposure <= 0) return;

  std::vector<std::uint16_t> image;
  for (const int num_samples : kBatches) {
    for (int i = 0; i < kSize * kSize; ++i) {
      const Vec color = RenderPixel(scene, i % kSize, i / kSize, num_samples, random) * exposure;
      for (const float value : {color.x, color.y, color.z}) image.push_back(FloatToHalf(value));
    }
  }
  images_.push_back(std::move(image));
}

void Examples::Take(Examples&& other) { std::ranges::move(other.images_, std::back_inserter(images_)); }

Example Examples::Pick(Random& random) const {
  const auto& image = images_[random.Below(static_cast<int>(images_.size()))];
  // At half the size a picture has finer detail and less noise.
  const int scale = random.Chance(0.33f) ? 2 : 1, size = scale == 1 ? 96 : 64;
  const int left = random.Below(kSize - size * scale + 1), top = random.Below(kSize - size * scale + 1);
  const bool is_mirrored = random.Chance(0.5f), is_upside_down = random.Chance(0.5f), is_turned = random.Chance(0.5f);
  std::array channels{0, 1, 2};
  std::swap(channels[0], channels[random.Below(3)]);
  std::swap(channels[1], channels[1 + random.Below(2)]);
  const float brightness = std::exp2(random.Range(-3, 3) + random.Range(-3, 3));

  // Mostly 8 to 32 samples a pixel. Now and then the large batch is the noisy one, and sometimes there is no noise at
  // all, so that finished renders are left alone.
  const float kind = random.Uniform();
  const bool is_finished = scale == 2 && kind<0.13f, is_swapped = kind> 0.9f;
  const int num_noisy = kind < 0.16f ? 2 : kind < 0.23f ? 3 : kind < 0.4f ? 4 : kind < 0.75f ? 5 : 6;
  std::array<float, kNumBatches> weight_in_noisy{}, weight_in_clean{};
  float noisy_samples = 0, clean_samples = 0;
  for (int i = 0; i < kNumBatches; ++i) {
    const bool is_noisy = is_swapped ? i == kNumBatches - 1 : i < num_noisy;
    const auto num_samples = static_cast<float>(kBatches[i]);
    if (is_noisy || is_finished) {
      weight_in_noisy[i] = num_samples;
      noisy_samples += num_samples * static_cast<float>(scale * scale);
    }
    if (!is_noisy || is_finished) {
      weight_in_clean[i] = num_samples;
      clean_samples += num_samples * static_cast<float>(scale * scale);
    }
  }

  Example example{Node(size, size, 4), Node(size, size, 4)};
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      int from_x = is_mirrored ? size - 1 - x : x, from_y = is_upside_down ? size - 1 - y : y;
      if (is_turned) std::swap(from_x, from_y);
      for (int c = 0; c < 3; ++c) {
        float noisy = 0, clean = 0;
        for (int i = 0; i < kNumBatches * scale * scale; ++i) {
          const int batch = i / (scale * scale), part = i % (scale * scale);
          const int px = left + from_x * scale + part % scale, py = top + from_y * scale + part / scale;
          const float value = HalfToFloat(image[((batch * kSize + py) * kSize + px) * 3 + channels[c]]);
          noisy += weight_in_noisy[batch] * value;
          clean += weight_in_clean[batch] * value;
        }
        example.noisy.At(x, y)[c] = noisy / noisy_samples * brightness;
        example.clean.At(x, y)[c] = clean / clean_samples * brightness;
      }
    }
  }
  return example;
}

}  // namespace oidn::training
