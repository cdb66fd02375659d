#include "Tape.h"

#include <array>
#include <cmath>

namespace oidn::training {
namespace {

using Vector = float __attribute__((vector_size(4 * kGroup), aligned(4), may_alias));
using LoosePixel = float __attribute__((vector_size(16), aligned(4), may_alias));

Vector& VectorAt(float* values) { return *reinterpret_cast<Vector*>(values); }
const Vector& VectorAt(const float* values) { return *reinterpret_cast<const Vector*>(values); }
LoosePixel& PixelAt(float* values) { return *reinterpret_cast<LoosePixel*>(values); }
const LoosePixel& PixelAt(const float* values) { return *reinterpret_cast<const LoosePixel*>(values); }

template <typename Function>
void ForEachPixel(const Node& node, const Function& function) {
  for (int y = 0; y < node.height; ++y) {
    for (int x = 0; x < node.width; ++x) function(x, y);
  }
}

// Colours are compared on this scale, on which the network sees them as well.
float CompressColor(float x) { return 0.25f * std::log2(1 + 16 * x); }
float SlopeOfCompressColor(float x) { return 4 / (0.69314718f * (1 + 16 * x)); }

// The slope of the absolute value, softened where nobody sees an error.
float Sign(float x) {
  constexpr float kVisible = 0.002f;
  return std::clamp(x / kVisible, -1.0f, 1.0f);
}

float Sigmoid(float x) { return 1 / (1 + std::exp(-x)); }

// Where the advice for a pixel begins. A vector of features speaks for one pixel or, at full size, for 2 x 2.
std::size_t AdviceIndex(const Node& advice, const Node& picture, int x, int y) {
  const int block = picture.width / advice.width;
  return advice.Index(x / block, y / block) + (y % block * block + x % block) * kAdvice;
}

// The four pixels of a picture of half the size between which this one lies, with their weights.
template <typename Function>
void ForEachCoarsePixel(const Node& coarse, int x, int y, const Function& function) {
  const int xs[] = {x / 2, std::clamp(x / 2 + (x % 2 == 0 ? -1 : 1), 0, coarse.width - 1)};
  const int ys[] = {y / 2, std::clamp(y / 2 + (y % 2 == 0 ? -1 : 1), 0, coarse.height - 1)};
  constexpr float kShares[] = {0.75f, 0.25f};
  for (int j = 0; j < 2; ++j) {
    for (int i = 0; i < 2; ++i) function(xs[i], ys[j], kShares[i] * kShares[j]);
  }
}

void RunConvolution(const Node& input, const Layer& layer, bool is_backward, bool cut_negative, int y, float* output) {
  std::array<const float*, 9> inputs;
  const int radius = layer.size / 2, sign = is_backward ? -1 : 1;
  for (int tap = 0; tap < layer.size * layer.size; ++tap) {
    const int dx = tap % layer.size - radius, dy = tap / layer.size - radius;
    inputs[tap] = input.At(sign * dx, y + sign * dy);
  }
  GetKernels().convolve({.num_taps = layer.size * layer.size,
                         .inputs = inputs.data(),
                         .in_channels = layer.in_channels,
                         .weights = layer.weights,
                         .bias = layer.bias,
                         .cut_negative = cut_negative,
                         .output = output,
                         .out_channels = layer.out_channels,
                         .width = input.width});
}

// Adds the slopes of a layer's weights: inputs times the slopes of the outputs that they led to.
void AddWeightSlopes(const Node& input, const Node& output_slopes, const Layer& layer, float* weights, float* bias) {
  const int radius = layer.size / 2, in = layer.in_channels, out = layer.out_channels;
  for (int tap = 0; tap < layer.size * layer.size; ++tap) {
    for (int channel = 0; channel < out; channel += kGroup) {
      for (int first = 0; first < in; first += kGroup) {
        Vector sums[kGroup] = {};
        for (int y = 0; y < input.height; ++y) {
          const float* value = input.At(tap % layer.size - radius, y + tap / layer.size - radius) + first;
          const float* slope = output_slopes.At(0, y) + channel;
          for (int x = 0; x < input.width; ++x, value += in, slope += out) {
            const Vector slopes = VectorAt(slope);
#pragma GCC unroll 16
            for (int i = 0; i < kGroup; ++i) sums[i] += value[i] * slopes;
          }
        }
        for (int i = 0; i < kGroup; ++i) {
          VectorAt(weights + (static_cast<std::ptrdiff_t>(tap) * in + first + i) * out + channel) += sums[i];
        }
      }
    }
  }
  ForEachPixel(output_slopes, [&](int x, int y) {
    for (int c = 0; c < out; c += kGroup) VectorAt(bias + c) += VectorAt(output_slopes.At(x, y) + c);
  });
}

// The layer that carries slopes from its outputs to its inputs.
struct TurnedLayer {
  std::vector<float> weights, bias;
  Layer layer;

  explicit TurnedLayer(const Layer& original)
      : weights(static_cast<std::size_t>(original.size) * original.size * original.in_channels * original.out_channels),
        bias(original.in_channels),
        layer{original.out_channels, original.in_channels, original.size, weights.data(), bias.data()} {
    const int in = original.in_channels, out = original.out_channels;
    for (int tap = 0; tap < original.size * original.size; ++tap) {
      for (int i = 0; i < in; ++i) {
        for (int o = 0; o < out; ++o) weights[(tap * out + o) * in + i] = original.weights[(tap * in + i) * out + o];
      }
    }
  }
};

}  // namespace

float Tape::Learn(const Node& noisy, const Node& clean) {
  // The same steps as in RunNetwork.
  std::vector<Node*> seen;
  for (const auto& [first, second] : weights_.down) {
    Node& input = seen.empty() ? Describe(noisy) : Shrink(*seen.back());
    seen.push_back(&Convolve(Convolve(input, first, true), second, true));
  }
  for (int scale = 2; scale >= 0; --scale) {
    const auto& [first, second] = weights_.up[2 - scale];
    seen[scale] = &Convolve(Convolve(Join(*seen[scale + 1], *seen[scale]), first, true), second, true);
  }

  std::vector<Node*> pictures{&ApplyTrust(noisy, Convolve(*seen[0], weights_.trust, false))};
  for (int scale = 1; scale < 5; ++scale) {
    RepeatEdges(*pictures.back());
    pictures.push_back(&Shrink(*pictures.back()));
  }
  RepeatEdges(*pictures.back());

  std::vector<Node*> targets{&Add(clean.width, clean.height, 4)};
  targets[0]->values = clean.values;
  for (int scale = 1; scale < 5; ++scale) targets.push_back(&Shrink(*targets.back()));

  // Every scale is compared, the result most.
  float loss = 0;
  Node* result = nullptr;
  for (int scale = 4; scale >= 0; --scale) {
    Node& advice = Convolve(*seen[std::max(scale - 1, 0)], weights_.advice[scale], false);
    Node& fine = Average(*pictures[scale], advice);
    result = result ? &TakeOver(fine, *result, advice) : &fine;
    loss += Compare(*result, fine, *targets[scale], 0.15f);
  }
  Node& trusted = TrustAll(*result);
  Node& smooth = Average(trusted, Convolve(*seen[0], weights_.smoothing, false));
  loss += Compare(smooth, trusted, *targets[0], 1);

  for (auto step = steps_back_.rbegin(); step != steps_back_.rend(); ++step) (*step)();
  return loss;
}

Node& Tape::Describe(const Node& picture) {
  Node& output = Add(picture.width / 2, picture.height / 2, kSeenChannels);
  const auto at = [&](int x, int y) { return Pixel(PixelAt(picture.At(x, y))); };
  ForEachPixel(output, [&](int x, int y) {
    DescribePixels({at(2 * x, 2 * y), at(2 * x + 1, 2 * y), at(2 * x, 2 * y + 1), at(2 * x + 1, 2 * y + 1)},
                   output.At(x, y));
  });
  return output;
}

Node& Tape::Convolve(Node& input, const Layer& layer, bool cut_negative) {
  Node& output = Add(input.width, input.height, layer.out_channels);
  for (int y = 0; y < input.height; ++y) RunConvolution(input, layer, false, cut_negative, y, output.At(0, y));

  steps_back_.push_back([this, &input, &output, layer, cut_negative] {
    Node slopes(output.width, output.height, output.channels);
    slopes.values = output.slopes;
    if (cut_negative) {
      for (std::size_t i = 0; i < slopes.values.size(); ++i) {
        if (output.values[i] <= 0) slopes.values[i] = 0;
      }
    }
    AddWeightSlopes(input, slopes, layer, weight_slopes_ + (layer.weights - values_),
                    weight_slopes_ + (layer.bias - values_));

    const TurnedLayer turned(layer);
    std::vector<float> row(static_cast<std::size_t>(input.width) * input.channels);
    for (int y = 0; y < input.height; ++y) {
      RunConvolution(slopes, turned.layer, true, false, y, row.data());
      float* target = input.SlopeAt(0, y);
      for (std::size_t i = 0; i < row.size(); ++i) target[i] += row[i];
    }
  });
  return output;
}

Node& Tape::Shrink(Node& input) {
  Node& output = Add(input.width / 2, input.height / 2, input.channels);
  const int n = input.channels;
  ForEachPixel(output, [&](int x, int y) {
    const float *a = input.At(2 * x, 2 * y), *b = input.At(2 * x, 2 * y + 1);
    for (int c = 0; c < n; ++c) output.At(x, y)[c] = 0.25f * (a[c] + a[c + n] + b[c] + b[c + n]);
  });
  steps_back_.push_back([&input, &output, n] {
    ForEachPixel(input, [&](int x, int y) {
      const float* slopes = output.SlopeAt(x / 2, y / 2);
      for (int c = 0; c < n; ++c) input.SlopeAt(x, y)[c] += 0.25f * slopes[c];
    });
  });
  return output;
}

Node& Tape::Join(Node& coarse, Node& fine) {
  Node& output = Add(fine.width, fine.height, coarse.channels + fine.channels);
  ForEachPixel(output, [&](int x, int y) {
    float* rest = std::copy_n(coarse.At(x / 2, y / 2), coarse.channels, output.At(x, y));
    std::copy_n(fine.At(x, y), fine.channels, rest);
  });
  steps_back_.push_back([&coarse, &fine, &output] {
    ForEachPixel(output, [&](int x, int y) {
      const float* slopes = output.SlopeAt(x, y);
      for (int c = 0; c < coarse.channels; ++c) coarse.SlopeAt(x / 2, y / 2)[c] += *slopes++;
      for (int c = 0; c < fine.channels; ++c) fine.SlopeAt(x, y)[c] += *slopes++;
    });
  });
  return output;
}

Node& Tape::ApplyTrust(const Node& noisy, Node& trust) {
  Node& output = Add(noisy.width, noisy.height, 4);
  const auto index = [](int x, int y) { return y % 2 * 2 + x % 2; };
  ForEachPixel(output, [&](int x, int y) {
    const float share = Sigmoid(trust.At(x / 2, y / 2)[index(x, y)] + 2) + 1e-6f;
    for (int c = 0; c < 3; ++c) output.At(x, y)[c] = noisy.At(x, y)[c] * share;
    output.At(x, y)[3] = share;
  });
  steps_back_.push_back([&noisy, &trust, &output, index] {
    ForEachPixel(output, [&](int x, int y) {
      const float* slopes = output.SlopeAt(x, y);
      float slope = slopes[3];
      for (int c = 0; c < 3; ++c) slope += slopes[c] * noisy.At(x, y)[c];
      const float share = output.At(x, y)[3];
      trust.SlopeAt(x / 2, y / 2)[index(x, y)] += slope * share * (1 - share);
    });
  });
  return output;
}

Node& Tape::TrustAll(Node& picture) {
  Node& output = Add(picture.width, picture.height, 4);
  ForEachPixel(picture, [&](int x, int y) {
    std::copy_n(picture.At(x, y), 3, output.At(x, y));
    output.At(x, y)[3] = 1;
  });
  steps_back_.push_back([&picture, &output] {
    ForEachPixel(picture, [&](int x, int y) {
      for (int c = 0; c < 3; ++c) picture.SlopeAt(x, y)[c] += output.SlopeAt(x, y)[c];
    });
  });
  RepeatEdges(output);
  return output;
}

void Tape::RepeatEdges(Node& picture) {
  const auto for_each_copy = [&picture](const auto& function) {
    constexpr int b = Node::kBorder;
    for (int y = -b; y < picture.height + b; ++y) {
      for (int x = -b; x < picture.width + b; ++x) {
        const int from_x = std::clamp(x, 0, picture.width - 1), from_y = std::clamp(y, 0, picture.height - 1);
        if (from_x != x || from_y != y) function(picture.Index(from_x, from_y), picture.Index(x, y));
      }
    }
  };
  for_each_copy([&](std::size_t from, std::size_t to) {
    for (int c = 0; c < 4; ++c) picture.values[to + c] = picture.values[from + c];
  });
  steps_back_.push_back([&picture, for_each_copy] {
    for_each_copy([&](std::size_t from, std::size_t to) {
      for (int c = 0; c < 4; ++c) picture.slopes[from + c] += picture.slopes[to + c];
    });
  });
}

Node& Tape::Average(Node& picture, Node& advice) {
  Node& output = Add(picture.width, picture.height, 4);
  // Of each pixel, for the way back.
  std::vector<float> weights(static_cast<std::size_t>(picture.width) * picture.height * kAdvice);
  std::vector<float> sums(static_cast<std::size_t>(picture.width) * picture.height);
  ForEachPixel(output, [&](int x, int y) {
    const float* logits = &advice.values[AdviceIndex(advice, picture, x, y)];
    const std::size_t pixel = static_cast<std::size_t>(y) * picture.width + x;
    float* weight = &weights[pixel * kAdvice];
    LoosePixel sum{};
    for (int i = 0; i < kWindowArea; ++i) {
      weight[i] = std::exp(std::clamp(logits[i] - logits[kWindowArea / 2], -30.0f, 30.0f));
      sum += weight[i] * PixelAt(picture.At(x + i % kWindow - kWindow / 2, y + i / kWindow - kWindow / 2));
    }
    sums[pixel] = sum[3];
    sum *= 1 / sum[3];
    sum[3] = std::max({sum[0], sum[1], sum[2]});
    PixelAt(output.At(x, y)) = sum;
  });

  steps_back_.push_back([&picture, &advice, &output, weights = std::move(weights), sums = std::move(sums)] {
    ForEachPixel(output, [&](int x, int y) {
      const std::size_t pixel = static_cast<std::size_t>(y) * picture.width + x;
      float* logit_slopes = &advice.slopes[AdviceIndex(advice, picture, x, y)];
      LoosePixel slopes = PixelAt(output.SlopeAt(x, y)) * (1 / sums[pixel]);
      const float* result = output.At(x, y);
      slopes[3] = -(slopes[0] * result[0] + slopes[1] * result[1] + slopes[2] * result[2]);
      for (int i = 0; i < kWindowArea; ++i) {
        const float weight = weights[pixel * kAdvice + i];
        const int from_x = x + i % kWindow - kWindow / 2, from_y = y + i / kWindow - kWindow / 2;
        const LoosePixel product = slopes * PixelAt(picture.At(from_x, from_y));
        logit_slopes[i] += weight * (product[0] + product[1] + product[2] + product[3]);
        PixelAt(picture.SlopeAt(from_x, from_y)) += weight * slopes;
      }
    });
  });
  return output;
}

Node& Tape::TakeOver(Node& fine, Node& coarse, Node& advice) {
  Node& shrunk = Shrink(fine);
  Node& output = Add(fine.width, fine.height, 4);
  const auto share_index = [&fine, &advice](int x, int y) { return AdviceIndex(advice, fine, x, y) + kWindowArea; };
  ForEachPixel(output, [&](int x, int y) {
    const float share = Sigmoid(advice.values[share_index(x, y)]);
    LoosePixel result = PixelAt(fine.At(x, y));
    ForEachCoarsePixel(coarse, x, y, [&](int cx, int cy, float weight) {
      const LoosePixel added = PixelAt(coarse.At(cx, cy)), removed = PixelAt(shrunk.At(cx, cy));
      LoosePixel change = added - removed;
      change[3] = added[3] + removed[3];
      result += share * weight * change;
    });
    PixelAt(output.At(x, y)) = result;
  });

  steps_back_.push_back([&fine, &coarse, &shrunk, &advice, &output, share_index] {
    ForEachPixel(output, [&](int x, int y) {
      const float share = Sigmoid(advice.values[share_index(x, y)]);
      LoosePixel slopes = PixelAt(output.SlopeAt(x, y));
      slopes[3] = 0;
      PixelAt(fine.SlopeAt(x, y)) += slopes;
      float share_slope = 0;
      ForEachCoarsePixel(coarse, x, y, [&](int cx, int cy, float weight) {
        const LoosePixel change = slopes * weight * (PixelAt(coarse.At(cx, cy)) - PixelAt(shrunk.At(cx, cy)));
        share_slope += change[0] + change[1] + change[2];
        PixelAt(coarse.SlopeAt(cx, cy)) += share * weight * slopes;
        PixelAt(shrunk.SlopeAt(cx, cy)) -= share * weight * slopes;
      });
      advice.slopes[share_index(x, y)] += share_slope * share * (1 - share);
    });
  });
  return output;
}

float Tape::Compare(Node& result, const Node& average, const Node& clean, float weight) {
  const int width = result.width, height = result.height;
  const auto index = [width](int x, int y) { return (static_cast<std::size_t>(y) * width + x) * 3; };
  std::vector<float> errors(index(0, height)), slopes(errors.size());
  ForEachPixel(result, [&](int x, int y) {
    for (int c = 0; c < 3; ++c) {
      errors[index(x, y) + c] = CompressColor(std::max(result.At(x, y)[c], 0.0f)) - CompressColor(clean.At(x, y)[c]);
    }
  });

  const float per_value = weight / static_cast<float>(errors.size());
  float loss = 0;
  // Noise that is left shows in single pixels and as steps between them, ...
  for (std::size_t i = 0; i < errors.size(); ++i) {
    loss += per_value * std::abs(errors[i]);
    slopes[i] += Sign(errors[i]);
  }
  constexpr float kStepWeight = 0.5f;
  const auto compare_step = [&](std::size_t from, std::size_t to) {
    for (int c = 0; c < 3; ++c) {
      const float step = errors[to + c] - errors[from + c], slope = kStepWeight * Sign(step);
      loss += per_value * slope * step;
      slopes[to + c] += slope;
      slopes[from + c] -= slope;
    }
  };
  ForEachPixel(result, [&](int x, int y) {
    if (x > 0) compare_step(index(x - 1, y), index(x, y));
    if (y > 0) compare_step(index(x, y - 1), index(x, y));
  });
  // ... blotches in the mean of blocks, and the more the larger they are.
  for (const int block : {2, 4, 8, 16}) {
    if (width % block != 0 || height % block != 0) break;
    for (int top = 0; top < height; top += block) {
      for (int left = 0; left < width; left += block) {
        for (int c = 0; c < 3; ++c) {
          float sum = 0;
          for (int i = 0; i < block * block; ++i) sum += errors[index(left + i % block, top + i / block) + c];
          constexpr float kBlockWeight = 0.5f;
          const float slope = kBlockWeight * Sign(sum / static_cast<float>(block * block));
          loss += per_value * slope * sum;
          for (int i = 0; i < block * block; ++i) slopes[index(left + i % block, top + i / block) + c] += slope;
        }
      }
    }
  }

  ForEachPixel(result, [&](int x, int y) {
    const float* value = result.At(x, y);
    for (int c = 0; c < 3; ++c) {
      // Where large terms cancel, the true slope would throw training off its way.
      const float brightness = std::max({std::abs(value[c]), average.At(x, y)[c], 0.1f * value[3]});
      result.SlopeAt(x, y)[c] += per_value * slopes[index(x, y) + c] * SlopeOfCompressColor(brightness);
    }
  });
  return loss;
}

}  // namespace oidn::training
