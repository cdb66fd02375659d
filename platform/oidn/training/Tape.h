#pragma once

#include <deque>
#include <functional>
#include <vector>

#include "Node.h"
#include "Weights.h"

namespace oidn::training {

// Reverse-mode automatic differentiation: runs the network as the denoiser does, and records each step for
// backpropagation.
class Tape {
 public:
  // The gradients of the weights are added to `weight_gradients`, which are arranged as they are from `values` on.
  Tape(const float* values, float* weight_gradients)
      : values_(values), weight_gradients_(weight_gradients), weights_(ArrangeWeights(values)) {}

  // Once: the denoised picture.
  Node& Forward(const Node& noisy);
  // When the loss has set the gradients of that picture: adds those of the weights.
  void Backward();

 private:
  Node& Add(int width, int height, int channels) { return nodes_.emplace_back(width, height, channels); }

  Node& EncodeInput(const Picture& sharpened, const Picture& noisy);
  Node& Convolve(Node& input, const Layer& layer, bool relu);
  Node& Downsample(Node& input);
  Node& Concatenate(Node& coarse, Node& fine);
  Node& ApplyConfidence(const Node& noisy, Node& confidence);
  Node& Filter(Node& picture, Node& logits);
  Node& ApplyGain(Node& picture, Node& logits);
  Node& BlendScales(Node& fine, Node& coarse, Node& logits);
  Node& ResetConfidence(Node& picture);
  void RepeatEdges(Node& picture);
  Node& BlendWithNoisy(Node& filtered, const Node& noisy, Node& logits);
  Node& Blur(Node& picture, float spill);

  const float* values_;
  float* weight_gradients_;
  Weights weights_;
  std::deque<Node> nodes_;
  std::vector<std::function<void()>> backward_steps_;
};

}  // namespace oidn::training
