#include "Network.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <utility>
#include <vector>

#include "Activations.h"
#include "ForEachRow.h"
#include "LargePages.h"
#include "PixelFeatures.h"
#include "Weights.h"
#include "Whitening.h"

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

void ConvolveRow(const FeatureMap& input, const Layer& layer, bool relu, int y, float* output) {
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
                         .relu = relu,
                         .output = output,
                         .out_channels = layer.out_channels,
                         .width = input.Width()});
}

FeatureMap Convolve(const FeatureMap& input, const Layer& layer) {
  FeatureMap output(input.Width(), input.Height(), layer.out_channels);
  ForEachRow(input.Height(), [&](int y) { ConvolveRow(input, layer, true, y, output.At(0, y)); });
  return output;
}

// Average pooling, to half the size.
FeatureMap Downsample(const FeatureMap& input) {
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

// A skip connection: the upsampled features of a map of half the size, then those of the other one.
FeatureMap Concatenate(const FeatureMap& coarse, const FeatureMap& fine) {
  FeatureMap output(fine.Width(), fine.Height(), coarse.Channels() + fine.Channels());
  ForEachRow(output.Height(), [&](int y) {
    for (int x = 0; x < output.Width(); ++x) {
      float* rest = std::copy_n(coarse.At(x / 2, y / 2), coarse.Channels(), output.At(x, y));
      std::copy_n(fine.At(x, y), fine.Channels(), rest);
    }
  });
  return output;
}

FeatureMap EncodeInput(const Picture& sharpened, const Picture& noisy) {
  FeatureMap output(noisy.Width() / 2, noisy.Height() / 2, kInputChannels);
  ForEachRow(output.Height(), [&](int y) {
    for (int x = 0; x < output.Width(); ++x) oidn::EncodeInput(sharpened, noisy, x, y, output.At(x, y));
  });
  return output;
}

Picture Downsample(const Picture& input) {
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

// Weighs the colours by the confidence in each pixel, so that fireflies count little on every scale.
Picture ApplyConfidence(const Picture& noisy, const FeatureMap& features, const Layer& layer) {
  Picture output(noisy.Width(), noisy.Height());
  ForEachRow(features.Height(), [&](int row) {
    std::vector<float> logits(static_cast<std::size_t>(features.Width()) * layer.out_channels);
    ConvolveRow(features, layer, false, row, logits.data());
    for (int y = 2 * row; y < 2 * row + 2; ++y) {
      for (int x = 0; x < noisy.Width(); ++x) {
        const float logit = logits[static_cast<std::size_t>(x / 2) * layer.out_channels + y % 2 * 2 + x % 2];
        Pixel pixel = *noisy.At(x, y);
        pixel[3] = 1;
        *output.At(x, y) = pixel * Confidence(logit);
      }
    }
  });
  output.RepeatEdges();
  return output;
}

void ResetConfidence(Picture& picture) {
  ForEachRow(picture.Height(), [&](int y) {
    for (int x = 0; x < picture.Width(); ++x) (*picture.At(x, y))[3] = 1;
  });
  picture.RepeatEdges();
}

// Filters on one scale with the kernels that a head predicts, then calls finish(x, y, logits, pixel) for each pixel. A
// vector of features speaks for one pixel or, at full size, for 2 x 2.
template <typename Finish>
Picture Filter(const Picture& input, const FeatureMap& features, const Layer& head, const Finish& finish) {
  Picture output(input.Width(), input.Height());
  const int block = input.Width() / features.Width();
  ForEachRow(features.Height(), [&](int row) {
    std::vector<float> logits(static_cast<std::size_t>(features.Width()) * head.out_channels);
    ConvolveRow(features, head, false, row, logits.data());
    for (int part = 0; part < block * block; ++part) {
      const int x = part % block, y = row * block + part / block;
      FilterRow filter{.logits = logits.data() + part * kLogits,
                       .logit_step = head.out_channels,
                       .output = output.At(x, y),
                       .step = block,
                       .count = features.Width()};
      for (int i = 0; i < kWindow; ++i) filter.window[i] = input.At(x - kWindow / 2, y + i - kWindow / 2);
      GetKernels().filter(filter);
      for (int i = 0; i < filter.count; ++i) {
        finish(x + i * block, y, filter.logits + i * filter.logit_step, filter.output[i * block]);
      }
    }
  });
  return output;
}

Picture FilterScale(const Picture& input, const FeatureMap& features, const Layer& head) {
  return Filter(input, features, head, [](int, int, const float* logits, Pixel& pixel) {
    for (int c = 0; c < 3; ++c) pixel[c] *= Gain(logits[kGainLogits + c]);
  });
}

// The scale compositor (Vogels et al., 2018): replaces the low frequencies of the picture by those of a picture of half
// the size, as far as its pixels ask for it.
void BlendScales(Picture& fine, const Picture& coarse) {
  Picture difference = Downsample(fine);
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
      const float share = Sigmoid(pixel[3]);
      pixel += share * (0.75f * near + 0.25f * far);
    }
  });
}

}  // namespace

Picture RunNetwork(const Picture& noisy) {
  const Weights& weights = GetWeights();
  const float spill = EstimateSpill(noisy);
  Picture sharpened = noisy;
  Sharpen(sharpened, spill);

  // The encoder looks at the picture on ever coarser scales, ...
  std::vector<FeatureMap> features;
  for (const auto& [first, second] : weights.encoder) {
    features.push_back(Convolve(
        Convolve(features.empty() ? EncodeInput(sharpened, noisy) : Downsample(features.back()), first), second));
  }
  // ... and the decoder brings what was found back to the finer ones.
  for (int scale = 2; scale >= 0; --scale) {
    const auto& [first, second] = weights.decoder[2 - scale];
    features[scale] = Convolve(Convolve(Concatenate(features[scale + 1], features[scale]), first), second);
  }

  std::vector<Picture> pictures{ApplyConfidence(sharpened, features[0], weights.confidence_head)};
  for (int scale = 1; scale < 5; ++scale) pictures.push_back(Downsample(pictures.back()));

  // From the coarsest scale to full size; the finest features predict the kernels of two of them.
  Picture result = FilterScale(pictures[4], features[3], weights.kernel_heads[4]);
  for (int scale = 3; scale >= 0; --scale) {
    Picture fine = FilterScale(pictures[scale], features[std::max(scale - 1, 0)], weights.kernel_heads[scale]);
    BlendScales(fine, result);
    result = std::move(fine);
  }

  // A last filter smooths what the scales left over. Where the picture was clean already, it comes back as it was.
  ResetConfidence(result);
  result = Filter(result, features[0], weights.output_head, [&](int x, int y, const float* logits, Pixel& pixel) {
    pixel += NoisyShare(logits[kBlendLogit]) * (*sharpened.At(x, y) - pixel);
  });
  Blur(result, spill);
  return result;
}

}  // namespace oidn
