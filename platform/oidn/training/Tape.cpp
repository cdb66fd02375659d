/*
 * Runs the network forward one step at a time and keeps what is needed to send gradients back.
 * Most methods put a new node on the tape, fill in its values at once, and record a closure that
 * adds the gradients of this node to those of its inputs. The closures hold references to nodes,
 * which stay valid because a deque doesn't move its elements as it grows at the end. A node can
 * feed several later steps, so gradients are added and not assigned. The closures have to run in
 * reverse order: a node's gradients are complete only when all its users have run.
 */
#include "Tape.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "Activations.h"
#include "Whitening.h"

namespace oidn::training {
namespace {

using LoosePixel = float __attribute__((vector_size(16), aligned(4), may_alias));

// The type needs only the alignment of a float and may alias, so four channels can be loaded from
// wherever a pixel begins.
LoosePixel& PixelAt(float* values) { return *reinterpret_cast<LoosePixel*>(values); }
const LoosePixel& PixelAt(const float* values) { return *reinterpret_cast<const LoosePixel*>(values); }

// Visits the picture proper and leaves out the border around it, which RepeatEdges fills and
// empties separately.
template <typename Function>
void ForEachPixel(const Node& node, const Function& function) {
  for (int y = 0; y < node.height; ++y) {
    for (int x = 0; x < node.width; ++x) function(x, y);
  }
}

// Between the values or the gradients of a node of four channels and a picture.
Picture ToPicture(const Node& node, const std::vector<float>& numbers) {
  // Only the inside is copied, so neither direction carries the border of a node.
  Picture picture(node.width, node.height);
  ForEachPixel(node, [&](int x, int y) { *picture.At(x, y) = PixelAt(&numbers[node.Index(x, y)]); });
  return picture;
}
void AddPicture(const Picture& picture, const Node& node, std::vector<float>& numbers) {
  ForEachPixel(node, [&](int x, int y) { PixelAt(&numbers[node.Index(x, y)]) += *picture.At(x, y); });
}

// The gradient of a penalty on large logits. A sigmoid or a softmax that is saturated has none of its own: without this
// a long training can drift there, and never come back.
float PullBack(float logit) {
  // Between -14 and 14 the result is zero. A logit of 20 gets 2e-7 * 6 = 1.2e-6, a push back that
  // grows with the distance.
  constexpr float kLargest = 14, kStrength = 2e-7f;
  return kStrength * (logit - std::clamp(logit, -kLargest, kLargest));
}

// Where the logits of a pixel begin. A vector of features speaks for one pixel or, at full size, for 2 x 2.
std::size_t LogitIndex(const Node& logits, const Node& picture, int x, int y) {
  // With blocks of 2, pixel (5, 3) belongs to the vector at (2, 1) and takes its set 1 * 2 + 1 =
  // 3, which begins 3 * kLogits after the start. With blocks of 1 the second term is zero.
  const int block = picture.width / logits.width;
  return logits.Index(x / block, y / block) + (y % block * block + x % block) * kLogits;
}

// The four pixels of a picture of half the size between which this one lies, with their weights.
template <typename Function>
void ForEachCoarsePixel(const Node& coarse, int x, int y, const Function& function) {
  // An even x lies in the left half of its coarse pixel, so its other neighbour is to the left: 4
  // gives 2 and 1, 5 gives 2 and 3. At an edge the clamp names the same pixel twice, so that the
  // weights, 9/16, 3/16, 3/16 and 1/16, still add up to 1.
  const int xs[] = {x / 2, std::clamp(x / 2 + (x % 2 == 0 ? -1 : 1), 0, coarse.width - 1)};
  const int ys[] = {y / 2, std::clamp(y / 2 + (y % 2 == 0 ? -1 : 1), 0, coarse.height - 1)};
  constexpr float kShares[] = {0.75f, 0.25f};
  for (int j = 0; j < 2; ++j) {
    for (int i = 0; i < 2; ++i) function(xs[i], ys[j], kShares[i] * kShares[j]);
  }
}

// Computes one row of outputs. On the way back `input` is the node that the layer had written, and
// its gradients are read in place of values.
void RunConvolution(const Node& input, const Layer& layer, bool is_backward, bool relu, int y, float* output) {
  std::array<const float*, 9> inputs;
  const int radius = layer.size / 2;
  for (int tap = 0; tap < layer.size * layer.size; ++tap) {
    const int dx = tap % layer.size - radius, dy = tap / layer.size - radius;
    // A tap at offset d led from input p + d to output p. Seen from an input, the outputs that it
    // reached therefore lie at -d, which is why the offsets change sign. Near an edge both cases
    // read the border of the node.
    inputs[tap] = is_backward ? input.GradientAt(-dx, y - dy) : input.At(dx, y + dy);
  }
  GetKernels().convolve({.num_taps = layer.size * layer.size,
                         .inputs = inputs.data(),
                         .in_channels = layer.in_channels,
                         .weights = layer.weights,
                         .bias = layer.bias,
                         .relu = relu,
                         .output = output,
                         .out_channels = layer.out_channels,
                         .width = input.width});
}

// The gradients of a layer's weights: its inputs times the gradients of the outputs that they led to.
template <int kGroups>
void AddWeightGradients(const Node& input, const Node& output, const Layer& layer, float* weights) {
  // The sums for a block of 8 input channels by kGroups vectors of outputs are gathered in local
  // variables and reach memory once per block of rows. This relies on in_channels being a multiple
  // of 8, or a block would run from one tap into the next.
  constexpr int kInputs = 8;
  // So many rows stay in the cache while all weights go over them.
  constexpr int kRows = 4;
  const int radius = layer.size / 2, in = layer.in_channels, out = layer.out_channels;
  for (int top = 0; top < input.height; top += kRows) {
    // Here `row` counts the rows of the weight matrix, one for each pair of tap and input channel.
    // With 16 input channels and size 3, row 40 is tap 2, channel 8: the pixel above and to the
    // right.
    for (int row = 0; row < layer.size * layer.size * in; row += kInputs) {
      const int tap = row / in;
      for (int channel = 0; channel < out; channel += kGroups * kGroup) {
        Vector sums[kInputs * kGroups] = {};
        for (int y = top; y < std::min(top + kRows, input.height); ++y) {
          const float* value = input.At(tap % layer.size - radius, y + tap / layer.size - radius) + row % in;
          const float* gradient = output.GradientAt(0, y) + channel;
          for (int x = 0; x < input.width; ++x, value += in, gradient += out) {
#pragma GCC unroll 24
            for (int i = 0; i < kInputs * kGroups; ++i) {
              sums[i] += value[i / kGroups] * VectorAt(gradient + i % kGroups * kGroup);
            }
          }
        }
#pragma GCC unroll 24
        for (int i = 0; i < kInputs * kGroups; ++i) {
          VectorAt(weights + (row + i / kGroups) * out + channel + i % kGroups * kGroup) += sums[i];
        }
      }
    }
  }
}

void AddWeightGradients(const Node& input, const Node& output, const Layer& layer, float* weights, float* bias) {
  // The widest block that divides the output channels is taken, so that no channels are left over
  // at the end.
  if (layer.out_channels % (3 * kGroup) == 0) {
    AddWeightGradients<3>(input, output, layer, weights);
  } else if (layer.out_channels % (2 * kGroup) == 0) {
    AddWeightGradients<2>(input, output, layer, weights);
  } else {
    AddWeightGradients<1>(input, output, layer, weights);
  }
  // A bias is added to its output as it is, so its gradient is the plain sum of that output's
  // gradients over all pixels.
  ForEachPixel(output, [&](int x, int y) {
    for (int c = 0; c < layer.out_channels; c += kGroup) VectorAt(bias + c) += VectorAt(output.GradientAt(x, y) + c);
  });
}

// The layer that carries gradients from its outputs to its inputs.
struct TransposedLayer {
  // These must be declared before `layer`, whose pointers lead into them and are set in the order
  // of declaration. For the same reason a copy of this object would still point to the vectors of
  // the first. The bias stays zero, as a constant has no part in the way back.
  std::vector<float> weights, bias;
  Layer layer;

  explicit TransposedLayer(const Layer& original)
      : weights(static_cast<std::size_t>(original.size) * original.size * original.in_channels * original.out_channels),
        bias(original.in_channels),
        layer{original.out_channels, original.in_channels, original.size, weights.data(), bias.data()} {
    const int in = original.in_channels, out = original.out_channels;
    for (int tap = 0; tap < original.size * original.size; ++tap) {
      for (int i = 0; i < in; ++i) {
        // Only inputs and outputs change places. The taps keep their order, because RunConvolution
        // mirrors the offsets itself.
        for (int o = 0; o < out; ++o) weights[(tap * out + o) * in + i] = original.weights[(tap * in + i) * out + o];
      }
    }
  }
};

}  // namespace

// Features begin at half the size of the picture and are halved three more times, as far as the
// decoder uses them; pictures are halved four times. Width and height must therefore be multiples
// of 16 for the scales to line up: a picture 64 wide gives features of 32, 16, 8 and 4, and
// pictures of 64, 32, 16, 8 and 4.
Node& Tape::Forward(const Node& noisy) {
  // The same steps as in RunNetwork.
  const Picture original = ToPicture(noisy, noisy.values);
  const float spill = EstimateSpill(original);
  Picture whitened = original;
  Sharpen(whitened, spill);
  // This has to be the first node on the tape: Convolve recognises the input by its place there
  // and stops the gradients at it.
  Node& encoded = EncodeInput(whitened, original);
  Node& sharpened = Add(noisy.width, noisy.height, 4);
  AddPicture(whitened, sharpened, sharpened.values);

  std::vector<Node*> features;
  for (const auto& [first, second] : weights_.encoder) {
    Node& input = features.empty() ? encoded : Downsample(*features.back());
    features.push_back(&Convolve(Convolve(input, first, true), second, true));
  }
  // From coarse to fine, each entry is replaced by the decoder's features of that size, which the
  // next turn then reads. The encoder's node remains on the tape, where the recorded steps still
  // refer to it.
  for (int scale = 2; scale >= 0; --scale) {
    const auto& [first, second] = weights_.decoder[2 - scale];
    features[scale] =
        &Convolve(Convolve(Concatenate(*features[scale + 1], *features[scale]), first, true), second, true);
  }

  std::vector<Node*> pictures{&ApplyConfidence(sharpened, Convolve(*features[0], weights_.confidence_head, false))};
  for (int scale = 1; scale < 5; ++scale) {
    // Edges are repeated after a picture is computed and before a filter reads it. In reverse, the
    // gradients that filters leave in the border are folded in before the picture's own step
    // passes them on.
    RepeatEdges(*pictures.back());
    pictures.push_back(&Downsample(*pictures.back()));
  }
  RepeatEdges(*pictures.back());

  Node* result = nullptr;
  for (int scale = 4; scale >= 0; --scale) {
    // Scale 0 shares the features of scale 1, which have half its size, so there each vector holds
    // logits for 2 x 2 pixels. From scale 1 on, features and picture are equally large.
    Node& logits = Convolve(*features[std::max(scale - 1, 0)], weights_.kernel_heads[scale], false);
    Node& fine = ApplyGain(Filter(*pictures[scale], logits), logits);
    result = result ? &BlendScales(fine, *result, logits) : &fine;
  }
  Node& logits = Convolve(*features[0], weights_.output_head, false);
  // The last blur takes the same spill as the sharpening at the start. The noisy picture is mixed
  // in before it, so that both parts are still sharpened when they meet.
  return Blur(BlendWithNoisy(Filter(ResetConfidence(*result), logits), sharpened, logits), spill);
}

// Nothing is cleared afterwards, so a second run would add to gradients that have already been
// passed on.
void Tape::Backward() {
  for (auto step = backward_steps_.rbegin(); step != backward_steps_.rend(); ++step) (*step)();
}

// Records no step, since the input depends on no weights.
Node& Tape::EncodeInput(const Picture& sharpened, const Picture& noisy) {
  Node& output = Add(noisy.Width() / 2, noisy.Height() / 2, kInputChannels);
  ForEachPixel(output, [&](int x, int y) { oidn::EncodeInput(sharpened, noisy, x, y, output.At(x, y)); });
  return output;
}

Node& Tape::Convolve(Node& input, const Layer& layer, bool relu) {
  Node& output = Add(input.width, input.height, layer.out_channels);
  for (int y = 0; y < input.height; ++y) RunConvolution(input, layer, false, relu, y, output.At(0, y));

  backward_steps_.push_back([this, &input, &output, layer, relu] {
    // The gradients are changed in place, which is possible because all users of this output have
    // already added theirs. A relu lets through only those of positive outputs; the layers without
    // one yield logits, which get the pull instead.
    for (std::size_t i = 0; i < output.values.size(); ++i) {
      const float value = output.values[i], gradient = output.gradients[i];
      output.gradients[i] = relu ? (value > 0 ? gradient : 0) : gradient + PullBack(value);
    }
    // Gradients are arranged like the values, so the distance of the layer's weights from the
    // first value also finds the place of their gradients.
    AddWeightGradients(input, output, layer, weight_gradients_ + (layer.weights - values_),
                       weight_gradients_ + (layer.bias - values_));
    if (&input == &nodes_.front()) return;  // nothing that is learned comes before the input

    const TransposedLayer transposed(layer);
    std::vector<float> row(static_cast<std::size_t>(input.width) * input.channels);
    for (int y = 0; y < input.height; ++y) {
      // The row is computed apart and then added, because the kernel writes its output while the
      // input may already hold gradients from other users, such as the heads that share
      // features[0].
      RunConvolution(output, transposed.layer, true, false, y, row.data());
      float* target = input.GradientAt(0, y);
      for (std::size_t i = 0; i < row.size(); ++i) target[i] += row[i];
    }
  });
  return output;
}

Node& Tape::Downsample(Node& input) {
  Node& output = Add(input.width / 2, input.height / 2, input.channels);
  const int n = input.channels;
  ForEachPixel(output, [&](int x, int y) {
    // Channels of a pixel lie side by side, so c + n is the same channel of the pixel to the
    // right. For a picture the mean covers colours and confidence alike, so their quotient stays
    // an average weighted by confidence.
    const float *a = input.At(2 * x, 2 * y), *b = input.At(2 * x, 2 * y + 1);
    for (int c = 0; c < n; ++c) output.At(x, y)[c] = 0.25f * (a[c] + a[c + n] + b[c] + b[c + n]);
  });
  backward_steps_.push_back([&input, &output, n] {
    ForEachPixel(input, [&](int x, int y) {
      const float* gradients = output.GradientAt(x / 2, y / 2);
      for (int c = 0; c < n; ++c) input.GradientAt(x, y)[c] += 0.25f * gradients[c];
    });
  });
  return output;
}

Node& Tape::Concatenate(Node& coarse, Node& fine) {
  Node& output = Add(fine.width, fine.height, coarse.channels + fine.channels);
  ForEachPixel(output, [&](int x, int y) {
    // Each coarse pixel is repeated for 2 x 2 fine ones, and its channels come first. On the way
    // back it therefore gathers the gradients of all four.
    float* rest = std::copy_n(coarse.At(x / 2, y / 2), coarse.channels, output.At(x, y));
    std::copy_n(fine.At(x, y), fine.channels, rest);
  });
  backward_steps_.push_back([&coarse, &fine, &output] {
    ForEachPixel(output, [&](int x, int y) {
      const float* gradients = output.GradientAt(x, y);
      for (int c = 0; c < coarse.channels; ++c) coarse.GradientAt(x / 2, y / 2)[c] += *gradients++;
      for (int c = 0; c < fine.channels; ++c) fine.GradientAt(x, y)[c] += *gradients++;
    });
  });
  return output;
}

// Colours are multiplied by their confidence, and the fourth channel keeps it so that Filter can
// divide by its sum. Under equal weights, a 1 with confidence 0.9 and a 5 with 0.1 give (0.9 +
// 0.5) / 1 = 1.4, where a plain mean would be 3.
Node& Tape::ApplyConfidence(const Node& noisy, Node& confidence) {
  Node& output = Add(noisy.width, noisy.height, 4);
  const auto index = [](int x, int y) { return y % 2 * 2 + x % 2; };
  ForEachPixel(output, [&](int x, int y) {
    const float share = Confidence(confidence.At(x / 2, y / 2)[index(x, y)]);
    for (int c = 0; c < 3; ++c) output.At(x, y)[c] = noisy.At(x, y)[c] * share;
    output.At(x, y)[3] = share;
  });
  backward_steps_.push_back([&noisy, &confidence, &output, index] {
    ForEachPixel(output, [&](int x, int y) {
      const float* gradients = output.GradientAt(x, y);
      float gradient = gradients[3];
      // The confidence acts on all four channels: directly on the last, and times the noisy colour
      // on the others. The slope share * (1 - share) below is that of a sigmoid. The noisy picture
      // gets no gradients, as nothing learned comes before it.
      for (int c = 0; c < 3; ++c) gradient += gradients[c] * noisy.At(x, y)[c];
      const float share = output.At(x, y)[3];
      confidence.GradientAt(x / 2, y / 2)[index(x, y)] += gradient * share * (1 - share);
    });
  });
  return output;
}

// The steps before this carry no confidence in the fourth channel: ApplyGain fills only the
// colours. Filter divides by that channel, so it is set to 1 here, which makes the last filter an
// ordinary weighted mean.
Node& Tape::ResetConfidence(Node& picture) {
  Node& output = Add(picture.width, picture.height, 4);
  ForEachPixel(picture, [&](int x, int y) {
    std::copy_n(picture.At(x, y), 3, output.At(x, y));
    output.At(x, y)[3] = 1;
  });
  backward_steps_.push_back([&picture, &output] {
    ForEachPixel(picture, [&](int x, int y) {
      for (int c = 0; c < 3; ++c) picture.GradientAt(x, y)[c] += output.GradientAt(x, y)[c];
    });
  });
  // Must come after the step above is recorded, so that in reverse the border's gradients are
  // folded into the edges before that step hands them to `picture`.
  RepeatEdges(output);
  return output;
}

void Tape::RepeatEdges(Node& picture) {
  const auto for_each_copy = [&picture](const auto& function) {
    constexpr int b = Node::kBorder;
    for (int y = -b; y < picture.height + b; ++y) {
      for (int x = -b; x < picture.width + b; ++x) {
        const int from_x = std::clamp(x, 0, picture.width - 1), from_y = std::clamp(y, 0, picture.height - 1);
        // Pixels inside are left out: they would be their own source, and their gradients would
        // double on the way back. The sources all lie inside, so the order of copying doesn't
        // matter.
        if (from_x != x || from_y != y) function(picture.Index(from_x, from_y), picture.Index(x, y));
      }
    }
  };
  for_each_copy([&](std::size_t from, std::size_t to) {
    for (int c = 0; c < 4; ++c) picture.values[to + c] = picture.values[from + c];
  });
  backward_steps_.push_back([&picture, for_each_copy] {
    for_each_copy([&](std::size_t from, std::size_t to) {
      for (int c = 0; c < 4; ++c) picture.gradients[from + c] += picture.gradients[to + c];
    });
  });
}

// A mean over the window around each pixel, weighted by the exponentials of the logits times the
// confidences. Some confidence in the window must be above zero, as their weighted sum is the
// divisor. The border of `picture` must have been filled, since windows reach into it.
Node& Tape::Filter(Node& picture, Node& logits) {
  Node& output = Add(picture.width, picture.height, 4);
  // Of each pixel, for the way back.
  std::vector<float> weights(static_cast<std::size_t>(picture.width) * picture.height * kLogits);
  std::vector<float> sums(static_cast<std::size_t>(picture.width) * picture.height);
  ForEachPixel(output, [&](int x, int y) {
    const float* own = &logits.values[LogitIndex(logits, picture, x, y)];
    const std::size_t pixel = static_cast<std::size_t>(y) * picture.width + x;
    float* weight = &weights[pixel * kLogits];
    for (int first = 0; first < kLogits; first += kGroup) {
      // Taking off the logit of the centre gives the centre a weight of about 1 and keeps the
      // others in proportion. The common factor cancels in the division. Gain and blend logits in
      // the same vector pass through here too, but only the first kWindowArea results are used.
      Vector values = VectorAt(own + first) - own[kWindowArea / 2];
      Exponentiate(values);
      VectorAt(weight + first) = values;
    }
    LoosePixel sum{};
    for (int i = 0; i < kWindowArea; ++i) {
      sum += weight[i] * PixelAt(picture.At(x + i % kWindow - kWindow / 2, y + i / kWindow - kWindow / 2));
    }
    sums[pixel] = sum[3];
    PixelAt(output.At(x, y)) = sum * (1 / sum[3]);
  });

  backward_steps_.push_back([&picture, &logits, &output, weights = std::move(weights), sums = std::move(sums)] {
    ForEachPixel(output, [&](int x, int y) {
      const std::size_t pixel = static_cast<std::size_t>(y) * picture.width + x;
      float* logit_gradients = &logits.gradients[LogitIndex(logits, picture, x, y)];
      LoosePixel gradients = PixelAt(output.GradientAt(x, y)) * (1 / sums[pixel]);
      const float* result = output.At(x, y);
      // A result is S / C, with C the sum of weighted confidences. Its derivative is 1 / C by S
      // and -result / C by C, so the fourth entry becomes the gradient of C. The factor 1 / C is
      // already in the other three.
      gradients[3] = -(gradients[0] * result[0] + gradients[1] * result[1] + gradients[2] * result[2]);
      const float* colors = picture.At(x - kWindow / 2, y - kWindow / 2);
      float* color_gradients = picture.GradientAt(x - kWindow / 2, y - kWindow / 2);
      // The distance between rows is taken from the node's own indexing because it includes the
      // border, and counts floats.
      const std::size_t row_size = picture.Index(0, 1) - picture.Index(0, 0);
#pragma GCC unroll 25
      for (int i = 0; i < kWindowArea; ++i) {
        const float weight = weights[pixel * kLogits + i];
        const std::size_t offset = i / kWindow * row_size + i % kWindow * 4;
        const LoosePixel product = gradients * PixelAt(colors + offset);
        // An exponential is its own derivative, hence the weight as a factor. The shift by the
        // centre's logit needs no term of its own, because a change common to all weights leaves
        // the result as it was.
        logit_gradients[i] += weight * (product[0] + product[1] + product[2] + product[3]);
        PixelAt(color_gradients + offset) += weight * gradients;
      }
    });
  });
  return output;
}

Node& Tape::ApplyGain(Node& picture, Node& logits) {
  Node& output = Add(picture.width, picture.height, 4);
  ForEachPixel(output, [&](int x, int y) {
    const std::size_t index = LogitIndex(logits, picture, x, y) + kGainLogits;
    for (int c = 0; c < 3; ++c) output.At(x, y)[c] = Gain(logits.values[index + c]) * picture.At(x, y)[c];
  });
  backward_steps_.push_back([&picture, &logits, &output] {
    ForEachPixel(output, [&](int x, int y) {
      const std::size_t index = LogitIndex(logits, picture, x, y) + kGainLogits;
      for (int c = 0; c < 3; ++c) {
        const float gradient = output.GradientAt(x, y)[c], gain = Gain(logits.values[index + c]);
        picture.GradientAt(x, y)[c] += gradient * gain;
        // Within its limits the gain is treated as linear in the logit, with slope kGainSlope. At
        // a limit it no longer follows the logit, so no gradient is passed.
        if (std::abs(gain - 1) < kMaxGainChange)
          logits.gradients[index + c] += gradient * kGainSlope * picture.At(x, y)[c];
      }
    });
  });
  return output;
}

// Replaces the coarse part of `fine` by that of `coarse`, as far as the share says, and keeps the
// detail. Where `fine` is 5, its surroundings average 4 and `coarse` is 3, a share of 1 gives 5 +
// (3 - 4) = 4, and a share of 0 leaves 5.
Node& Tape::BlendScales(Node& fine, Node& coarse, Node& logits) {
  // Being recorded before the blend, this step runs after it in reverse and hands the gradients
  // gathered in `downsampled` on to `fine`.
  Node& downsampled = Downsample(fine);
  Node& output = Add(fine.width, fine.height, 4);
  const auto share_index = [&fine, &logits](int x, int y) { return LogitIndex(logits, fine, x, y) + kBlendLogit; };
  ForEachPixel(output, [&](int x, int y) {
    const float share = Sigmoid(logits.values[share_index(x, y)]);
    LoosePixel result = PixelAt(fine.At(x, y));
    ForEachCoarsePixel(coarse, x, y, [&](int cx, int cy, float weight) {
      result += share * weight * (PixelAt(coarse.At(cx, cy)) - PixelAt(downsampled.At(cx, cy)));
    });
    PixelAt(output.At(x, y)) = result;
  });

  backward_steps_.push_back([&fine, &coarse, &downsampled, &logits, &output, share_index] {
    ForEachPixel(output, [&](int x, int y) {
      const float share = Sigmoid(logits.values[share_index(x, y)]);
      LoosePixel gradients = PixelAt(output.GradientAt(x, y));
      // The fourth channel holds no confidence at this stage, so nothing may flow back through it.
      gradients[3] = 0;
      PixelAt(fine.GradientAt(x, y)) += gradients;
      float share_gradient = 0;
      ForEachCoarsePixel(coarse, x, y, [&](int cx, int cy, float weight) {
        const LoosePixel change = gradients * weight * (PixelAt(coarse.At(cx, cy)) - PixelAt(downsampled.At(cx, cy)));
        share_gradient += change[0] + change[1] + change[2];
        PixelAt(coarse.GradientAt(cx, cy)) += share * weight * gradients;
        PixelAt(downsampled.GradientAt(cx, cy)) -= share * weight * gradients;
      });
      logits.gradients[share_index(x, y)] += share_gradient * share * (1 - share);
    });
  });
  return output;
}

Node& Tape::BlendWithNoisy(Node& filtered, const Node& noisy, Node& logits) {
  Node& output = Add(noisy.width, noisy.height, 4);
  ForEachPixel(output, [&](int x, int y) {
    const float share = NoisyShare(logits.values[LogitIndex(logits, noisy, x, y) + kBlendLogit]);
    PixelAt(output.At(x, y)) = (1 - share) * PixelAt(filtered.At(x, y)) + share * PixelAt(noisy.At(x, y));
  });
  backward_steps_.push_back([&filtered, &noisy, &logits, &output] {
    ForEachPixel(output, [&](int x, int y) {
      const std::size_t index = LogitIndex(logits, noisy, x, y) + kBlendLogit;
      const float share = NoisyShare(logits.values[index]);
      // The factor 1 - share serves twice: it is the part of the filtered picture in the result
      // and, with the share below, makes up the slope share * (1 - share) of a sigmoid. The noisy
      // picture again gets no gradients.
      const LoosePixel gradients = (1 - share) * PixelAt(output.GradientAt(x, y));
      PixelAt(filtered.GradientAt(x, y)) += gradients;
      const LoosePixel product = gradients * (PixelAt(noisy.At(x, y)) - PixelAt(filtered.At(x, y)));
      logits.gradients[index] += share * (product[0] + product[1] + product[2]);
    });
  });
  return output;
}

// The blur is symmetric, so gradients go back through the same.
Node& Tape::Blur(Node& picture, float spill) {
  Node& output = Add(picture.width, picture.height, 4);
  const auto add_blurred = [&picture, spill](const std::vector<float>& from, std::vector<float>& to) {
    // `picture` only supplies the layout here. The output has the same size and channels, so its
    // numbers can be read and written with the same indices.
    Picture blurred = ToPicture(picture, from);
    oidn::Blur(blurred, spill);
    AddPicture(blurred, picture, to);
  };
  add_blurred(picture.values, output.values);
  backward_steps_.push_back([&picture, &output, add_blurred] { add_blurred(output.gradients, picture.gradients); });
  return output;
}

}  // namespace oidn::training
