#include "Network.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <utility>
#include <vector>

#include "ForEachRow.h"
#include "LargePages.h"
#include "PixelFeatures.h"
#include "Weights.h"

namespace oidn {
namespace {

// What the network knows about each pixel: a vector of features. The border of one pixel is 0.
class FeatureMap {
 public:
  FeatureMap(int width, int height, int channels)
      : width_(width),
        height_(height),
        channels_(channels),
        values_(static_cast<std::size_t>(width + 2) * (height + 2) * channels) {}

  int Width() const { return width_; }
  int Height() const { return height_; }
  int Channels() const { return channels_; }

  float* At(int x, int y) { return &values_[(static_cast<std::size_t>(y + 1) * (width_ + 2) + x + 1) * channels_]; }
  const float* At(int x, int y) const { return const_cast<FeatureMap*>(this)->At(x, y); }

 private:
  int width_, height_, channels_;
  LargeVector<float> values_;
};

void ConvolveRow(const FeatureMap& input, const Layer& layer, bool cut_negative, int y, float* output) {
  std::array<const float*, 9> inputs;
  const int radius = layer.size / 2;
  for (int tap = 0; tap < layer.size * layer.size; ++tap) {
    inputs[tap] = input.At(tap % layer.size - radius, y + tap / layer.size - radius);
  }
  GetKernels().convolve({.num_taps = layer.size * layer.size,
                         .inputs = inputs.data(),
                         .in_channels = layer.in_channels,
                         .weights = layer.weights,
                         .bias = layer.bias,
                         .cut_negative = cut_negative,
                         .output = output,
                         .out_channels = layer.out_channels,
                         .width = input.Width()});
}

FeatureMap Convolve(const FeatureMap& input, const Layer& layer) {
  FeatureMap output(input.Width(), input.Height(), layer.out_channels);
  ForEachRow(input.Height(), [&](int y) { ConvolveRow(input, layer, true, y, output.At(0, y)); });
  return output;
}

// At half the size.
FeatureMap Shrink(const FeatureMap& input) {
  FeatureMap output(input.Width() / 2, input.Height() / 2, input.Channels());
  ForEachRow(output.Height(), [&](int y) {
    for (int x = 0; x < output.Width(); ++x) {
      const float *a = input.At(2 * x, 2 * y), *b = input.At(2 * x, 2 * y + 1);
      float* result = output.At(x, y);
      const int n = input.Channels();
      for (int c = 0; c < n; ++c) result[c] = 0.25f * (a[c] + a[c + n] + b[c] + b[c + n]);
    }
  });
  return output;
}

// Puts the features of a map of half the size before those of the other one.
FeatureMap Join(const FeatureMap& coarse, const FeatureMap& fine) {
  FeatureMap output(fine.Width(), fine.Height(), coarse.Channels() + fine.Channels());
  ForEachRow(output.Height(), [&](int y) {
    for (int x = 0; x < output.Width(); ++x) {
      float* rest = std::copy_n(coarse.At(x / 2, y / 2), coarse.Channels(), output.At(x, y));
      std::copy_n(fine.At(x, y), fine.Channels(), rest);
    }
  });
  return output;
}

// What the network sees of 2 x 2 pixels.
FeatureMap Describe(const Picture& picture) {
  FeatureMap output(picture.Width() / 2, picture.Height() / 2, kSeenChannels);
  ForEachRow(output.Height(), [&](int y) {
    for (int x = 0; x < output.Width(); ++x) {
      const Pixel* below = picture.At(2 * x, 2 * y + 1);
      const Pixel* above = picture.At(2 * x, 2 * y);
      DescribePixels({above[0], above[1], below[0], below[1]}, output.At(x, y));
    }
  });
  return output;
}

Picture Shrink(const Picture& input) {
  Picture output(input.Width() / 2, input.Height() / 2);
  ForEachRow(output.Height(), [&](int y) {
    for (int x = 0; x < output.Width(); ++x) {
      const Pixel *a = input.At(2 * x, 2 * y), *b = input.At(2 * x, 2 * y + 1);
      *output.At(x, y) = 0.25f * (a[0] + a[1] + b[0] + b[1]);
    }
  });
  output.RepeatEdges();
  return output;
}

// Weighs the colours by how far each pixel is to be trusted, so that stray samples count little on every scale.
Picture ApplyTrust(const Picture& noisy, const FeatureMap& features, const Layer& layer) {
  Picture output(noisy.Width(), noisy.Height());
  ForEachRow(features.Height(), [&](int row) {
    std::vector<float> trust(static_cast<std::size_t>(features.Width()) * layer.out_channels);
    ConvolveRow(features, layer, false, row, trust.data());
    for (int y = 2 * row; y < 2 * row + 2; ++y) {
      for (int x = 0; x < noisy.Width(); ++x) {
        const float logit = trust[static_cast<std::size_t>(x / 2) * layer.out_channels + y % 2 * 2 + x % 2] + 2;
        Pixel pixel = *noisy.At(x, y);
        pixel[3] = 1;
        *output.At(x, y) = pixel * (1 / (1 + std::exp(-logit)) + 1e-6f);
      }
    }
  });
  output.RepeatEdges();
  return output;
}

void TrustAll(Picture& picture) {
  ForEachRow(picture.Height(), [&](int y) {
    for (int x = 0; x < picture.Width(); ++x) (*picture.At(x, y))[3] = 1;
  });
  picture.RepeatEdges();
}

// Averages on one scale as advised. A vector of features speaks for one pixel or, at full size, for 2 x 2.
Picture Average(const Picture& input, const FeatureMap& features, const Layer& layer) {
  Picture output(input.Width(), input.Height());
  const int block = input.Width() / features.Width();
  ForEachRow(features.Height(), [&](int row) {
    std::vector<float> advice(static_cast<std::size_t>(features.Width()) * layer.out_channels);
    ConvolveRow(features, layer, false, row, advice.data());
    for (int part = 0; part < block * block; ++part) {
      const int x = part % block, y = row * block + part / block;
      AverageRow average{.advice = advice.data() + part * kAdvice,
                         .advice_step = layer.out_channels,
                         .output = output.At(x, y),
                         .step = block,
                         .count = features.Width()};
      for (int i = 0; i < kWindow; ++i) average.window[i] = input.At(x - kWindow / 2, y + i - kWindow / 2);
      GetKernels().average(average);
    }
  });
  return output;
}

// Corrects the slow changes of the picture by those of a picture of half the size, as far as its pixels ask for it.
void TakeOver(Picture& fine, const Picture& coarse) {
  Picture difference = Shrink(fine);
  ForEachRow(coarse.Height(), [&](int y) {
    for (int x = 0; x < coarse.Width(); ++x) *difference.At(x, y) = *coarse.At(x, y) - *difference.At(x, y);
  });
  difference.RepeatEdges();
  ForEachRow(fine.Height(), [&](int y) {
    // The nearer row and column of the coarse picture weigh 3/4, the others 1/4.
    const int near_y = y / 2, far_y = near_y + (y % 2 == 0 ? -1 : 1);
    for (int x = 0; x < fine.Width(); ++x) {
      const int near_x = x / 2, far_x = near_x + (x % 2 == 0 ? -1 : 1);
      const Pixel near = 0.75f * *difference.At(near_x, near_y) + 0.25f * *difference.At(far_x, near_y);
      const Pixel far = 0.75f * *difference.At(near_x, far_y) + 0.25f * *difference.At(far_x, far_y);
      Pixel& pixel = *fine.At(x, y);
      const float share = 1 / (1 + std::exp(-pixel[3]));
      pixel += share * (0.75f * near + 0.25f * far);
    }
  });
}

}  // namespace

Picture RunNetwork(const Picture& noisy) {
  const Weights& weights = GetWeights();

  // Look at the picture on ever coarser scales, ...
  std::vector<FeatureMap> seen;
  for (const auto& [first, second] : weights.down) {
    seen.push_back(Convolve(Convolve(seen.empty() ? Describe(noisy) : Shrink(seen.back()), first), second));
  }
  // ... and bring what was found back to the finer ones.
  for (int scale = 2; scale >= 0; --scale) {
    const auto& [first, second] = weights.up[2 - scale];
    seen[scale] = Convolve(Convolve(Join(seen[scale + 1], seen[scale]), first), second);
  }

  std::vector<Picture> pictures{ApplyTrust(noisy, seen[0], weights.trust)};
  for (int scale = 1; scale < 5; ++scale) pictures.push_back(Shrink(pictures.back()));

  // From the coarsest scale to full size; the finest features advise on two of them.
  Picture result = Average(pictures[4], seen[3], weights.advice[4]);
  for (int scale = 3; scale >= 0; --scale) {
    Picture fine = Average(pictures[scale], seen[std::max(scale - 1, 0)], weights.advice[scale]);
    TakeOver(fine, result);
    result = std::move(fine);
  }

  // What the scales left over.
  TrustAll(result);
  return Average(result, seen[0], weights.smoothing);
}

}  // namespace oidn
