/*
 * Makes two denoised pictures from the batches of one view, each from samples that the other
 * doesn't average. The colours are divided by the albedo where a pixel shows one surface, freed of
 * outliers and compared to estimate the noise. Then each half is averaged over similar pixels,
 * with similarity of light judged in the opposite half, so that a pixel's own noise doesn't choose
 * its weights. At the end the albedo is multiplied back in.
 */
#include "CleanView.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <utility>

#include "Half.h"

namespace oidn::training {
namespace {

constexpr int kSize = View::kSize;
constexpr int kNumPixels = kSize * kSize;

Colors ToFloat(const View::Image& image) {
  Colors colors(kNumPixels * 3);
  std::transform(&image[0][0][0], &image[0][0][0] + colors.size(), colors.begin(), HalfToFloat);
  return colors;
}

// Stray samples that the other estimate doesn't know end where their surroundings do.
Colors RemoveFireflies(const Colors& colors, const Colors& other) {
  const auto brightness = [](const Colors& image, int i) { return image[3 * i] + image[3 * i + 1] + image[3 * i + 2]; };
  Colors result = colors;
  // The outermost pixels stay as they are, for they lack some of the eight neighbours.
  for (int y = 1; y < kSize - 1; ++y) {
    for (int x = 1; x < kSize - 1; ++x) {
      std::array<float, 8> around;
      int count = 0;
      for (int j = -1; j <= 1; ++j) {
        for (int i = -1; i <= 1; ++i) {
          if (i != 0 || j != 0) around[count++] = brightness(colors, (y + j) * kSize + x + i);
        }
      }
      // Puts the second brightest neighbour at index 1, so a single bright neighbour can't raise
      // the limit. With neighbours of 9, 2 and less, and 1 in the other estimate, the limit is 3,
      // and a pixel of 12 is scaled by 1/4 in all channels, which keeps its hue.
      std::ranges::nth_element(around, around.begin() + 1, std::greater());
      const int pixel = y * kSize + x;
      const float own = brightness(colors, pixel), limit = 1.5f * std::max(around[1], brightness(other, pixel));
      if (own <= limit) continue;
      for (int c = 0; c < 3; ++c) result[3 * pixel + c] *= limit / own;
    }
  }
  return result;
}

// Means over squares around each value.
void Blur(std::vector<float>& values, int radius) {
  std::vector<float> rows(values.size());
  // Along the rows first, then along the columns of that result. Each pass ends with a swap, so
  // the outcome is back in values after the second one.
  for (int pass = 0; pass < 2; ++pass) {
    const int step = pass == 0 ? 1 : kSize, across = pass == 0 ? kSize : 1;
    for (int line = 0; line < kSize; ++line) {
      const float* from = &values[line * across];
      float* to = &rows[line * across];
      for (int i = 0; i < kSize; ++i) {
        float sum = 0;
        for (int k = i - radius; k <= i + radius; ++k) sum += from[std::clamp(k, 0, kSize - 1) * step];
        to[i * step] = sum / static_cast<float>(2 * radius + 1);
      }
    }
    values.swap(rows);
  }
}

// Must stay above kNegligible, so that such a pair is skipped however alike its light is.
constexpr float kFar = 1e3f;  // for pixels that have nothing in common

// What is known of the surfaces without noise.
struct Surfaces {
  Colors albedo, normals;

  // Pixels that show one surface only. In them the light is smooth even where the surface has a pattern.
  bool IsInside(int pixel) const {
    // The mean of differing unit normals is shorter than 1: two at a right angle give a squared
    // length of 0.5. The bound on the albedo also keeps the division by it in RemoveNoise from
    // blowing up.
    const float *n = &normals[3 * pixel], *a = &albedo[3 * pixel];
    return n[0] * n[0] + n[1] * n[1] + n[2] * n[2] > 0.95f && std::min({a[0], a[1], a[2]}) > 0.01f;
  }

  // How different two pixels are; those at a distance of more than 1 have little in common.
  float Compare(int p, int q) const {
    const bool is_inside = IsInside(p);
    // Only inside pixels have their light divided by the albedo, so the values of the two kinds
    // can't be mixed.
    if (is_inside != IsInside(q)) return kFar;
    const float normal_tolerance = is_inside ? 0.1f : 0.4f;
    float distance = 0;
    for (int c = 0; c < 3; ++c) {
      const float a = albedo[3 * p + c], b = albedo[3 * q + c];
      // Relative for inside pixels, whose albedo is above 0.01, so it can't be 0. Albedos of 0.5
      // and 0.6 differ by 0.1 / 0.11, which adds about 0.83.
      const float tolerance = is_inside ? 0.1f * (a + b) : 0.06f;
      const float by_albedo = (a - b) / tolerance;
      const float by_normal = (normals[3 * p + c] - normals[3 * q + c]) / normal_tolerance;
      distance += by_albedo * by_albedo + by_normal * by_normal;
    }
    return distance;
  }
};

}  // namespace

// The mean of the batches from first up to but not including last, weighted by their sample
// counts. An empty range would divide 0 by 0.
Colors Average(const View& view, int first, int last) {
  Colors sum(kNumPixels * 3);
  float num_samples = 0;
  for (int batch = first; batch < last; ++batch) {
    const auto weight = static_cast<float>(View::kSamples[batch]);
    const std::uint16_t* values = &view.batches[batch][0][0][0];
    for (std::size_t i = 0; i < sum.size(); ++i) sum[i] += weight * HalfToFloat(values[i]);
    num_samples += weight;
  }
  for (float& value : sum) value /= num_samples;
  return sum;
}

// Non-local means: each pixel becomes an average of those around it that look alike, in the other estimate and in what
// is known of the surfaces.
CleanView RemoveNoise(const View& view) {
  constexpr int kLast = View::kNumBatches - 1, kReach = 9, kPatch = 2;
  constexpr float kStrictness = 8;  // in units of the noise's variance
  constexpr float kNegligible = 7;

  const Surfaces surfaces{ToFloat(view.albedo), ToFloat(view.normals)};
  Colors halves[2] = {Average(view, 0, kLast), Average(view, kLast, kLast + 1)};
  // Stays 1 outside of single surfaces, where dividing now and multiplying at the end then change
  // nothing.
  Colors pattern(kNumPixels * 3, 1);
  for (int i = 0; i < kNumPixels; ++i) {
    if (surfaces.IsInside(i)) std::copy_n(&surfaces.albedo[3 * i], 3, &pattern[3 * i]);
  }
  for (Colors& half : halves) {
    for (std::size_t i = 0; i < half.size(); ++i) half[i] /= pattern[i];
  }
  const Colors light[2] = {RemoveFireflies(halves[0], halves[1]), RemoveFireflies(halves[1], halves[0])};

  // Of one channel after the other, then their mean.
  std::vector<float> variance(kNumPixels);
  for (int i = 0; i < kNumPixels; ++i) {
    for (int c = 0; c < 3; ++c) {
      const float difference = light[0][3 * i + c] - light[1][3 * i + c];
      // The squared difference of two independent estimates is on average the sum of their
      // variances; half of it is their mean, and a third of that goes to each channel. The blur
      // below steadies what is a very rough guess from one pixel.
      variance[i] += difference * difference / 6;
    }
  }
  Blur(variance, 2);

  Colors sums[2] = {Colors(kNumPixels * 3), Colors(kNumPixels * 3)};
  std::vector<float> total[2] = {std::vector<float>(kNumPixels), std::vector<float>(kNumPixels)};
  std::vector<float> by_surface(kNumPixels), by_light(kNumPixels);
  for (int dy = -kReach; dy <= kReach; ++dy) {
    for (int dx = -kReach; dx <= kReach; ++dx) {
      const auto shifted = [&](int i) {
        const int x = i % kSize + dx, y = i / kSize + dy;
        return x < 0 || y < 0 || x >= kSize || y >= kSize ? -1 : y * kSize + x;
      };
      // Needed once per offset, as both halves share it. Places outside the picture get kFar,
      // which keeps the sums below from using the index -1.
      for (int p = 0; p < kNumPixels; ++p) by_surface[p] = shifted(p) < 0 ? kFar : surfaces.Compare(p, shifted(p));
      for (int half = 0; half < 2; ++half) {
        const Colors& other = light[1 - half];
        for (int p = 0; p < kNumPixels; ++p) {
          const int q = shifted(p);
          by_light[p] = 0;
          if (q < 0) continue;
          float square = 0, brightness = 0;
          for (int c = 0; c < 3; ++c) {
            const float a = other[3 * p + c], b = other[3 * q + c];
            square += (a - b) * (a - b) / 3;
            brightness += a * a / 3;
          }
          // What noise alone would add to the squared difference, but at most twice the variance
          // of p, so a noisier q isn't excused. With variances of 1 and 4, a square of 5 gives (5
          // - 2) / 5 = 0.6.
          const float noise = variance[p] + std::min(variance[p], variance[q]);
          by_light[p] = (square - noise) / (variance[p] + variance[q] + 1e-5f * brightness + 1e-9f);
        }
        // As q lies at the same offset for each p, this compares whole patches of 5 x 5. Negative
        // values have to last until after it, to balance the positive ones; only then are they cut
        // off at 0.
        Blur(by_light, kPatch);
        for (int p = 0; p < kNumPixels; ++p) {
          const float distance = by_surface[p] + kStrictness * std::max(by_light[p], 0.0f);
          if (distance > kNegligible) continue;
          const float weight = std::exp(-distance);
          for (int c = 0; c < 3; ++c) sums[half][3 * p + c] += weight * light[half][3 * shifted(p) + c];
          total[half][p] += weight;
        }
      }
    }
  }
  for (int half = 0; half < 2; ++half) {
    // The total is at least 1: at offset 0 a pixel is compared with itself, its distance is 0 and
    // its weight 1.
    for (int i = 0; i < kNumPixels * 3; ++i) sums[half][i] *= pattern[i] / total[half][i / 3];
  }
  return {std::move(sums[0]), std::move(sums[1])};
}

}  // namespace oidn::training
