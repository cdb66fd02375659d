#pragma once

#include <algorithm>
#include <cstddef>
#include <deque>
#include <functional>
#include <vector>

#include "Kernels.h"
#include "Weights.h"

namespace oidn::training {

// A map of features or a picture, with a border as wide as the averages' window needs, and how the loss changes with
// each of its values.
struct Node {
  static constexpr int kBorder = kWindow / 2;

  Node(int width, int height, int channels)
      : width(width),
        height(height),
        channels(channels),
        values(static_cast<std::size_t>(width + 2 * kBorder) * (height + 2 * kBorder) * channels),
        slopes(values.size()) {}

  float* At(int x, int y) { return &values[Index(x, y)]; }
  const float* At(int x, int y) const { return &values[Index(x, y)]; }
  float* SlopeAt(int x, int y) { return &slopes[Index(x, y)]; }

  std::size_t Index(int x, int y) const {
    return (static_cast<std::size_t>(y + kBorder) * (width + 2 * kBorder) + x + kBorder) * channels;
  }

  int width, height, channels;
  std::vector<float> values, slopes;
};

// Runs the network as the denoiser does, and remembers each step so that it can be gone through backwards.
class Tape {
 public:
  // The slopes of the weights are added to `weight_slopes`, which are arranged as they are from `values` on.
  Tape(const float* values, float* weight_slopes)
      : values_(values), weight_slopes_(weight_slopes), weights_(ArrangeWeights(values)) {}

  // Denoises the picture, returns how far it is from the target and adds the slopes.
  float Learn(const Node& noisy, const Node& clean);

 private:
  Node& Add(int width, int height, int channels) { return nodes_.emplace_back(width, height, channels); }

  Node& Describe(const Node& picture);
  Node& Convolve(Node& input, const Layer& layer, bool cut_negative);
  Node& Shrink(Node& input);
  Node& Join(Node& coarse, Node& fine);
  Node& ApplyTrust(const Node& noisy, Node& trust);
  // The fourth component of these is how large the terms are that the brightest colour is made of.
  Node& Average(Node& picture, Node& advice);
  Node& TakeOver(Node& fine, Node& coarse, Node& advice);
  Node& TrustAll(Node& picture);
  void RepeatEdges(Node& picture);
  // `average` is the result without what it took over from coarser scales.
  float Compare(Node& result, const Node& average, const Node& clean, float weight);

  const float* values_;
  float* weight_slopes_;
  Weights weights_;
  std::deque<Node> nodes_;
  std::vector<std::function<void()>> steps_back_;
};

}  // namespace oidn::training
