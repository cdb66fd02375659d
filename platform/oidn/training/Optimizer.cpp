#include "Optimizer.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <utility>

namespace oidn::training {
namespace {

constexpr float kLearningRate = 1e-3f;
constexpr float kLargestSlope = 0.15f;   // of all weights together; not much more than the usual one
constexpr float kSmallestSlope = 1e-6f;  // of one weight; what is below is noise, and must not be amplified

}  // namespace

Optimizer::Optimizer(std::vector<float> values)
    : values_(std::move(values)),
      average_(values_),
      mean_(values_.size()),
      square_(values_.size()),
      change_(values_.size()) {}

void Optimizer::Step(const std::vector<float>& slopes, float time_left) {
  double length = 0;
  for (const float slope : slopes) length += static_cast<double>(slope) * slope;
  length = std::sqrt(length);
  if (!std::isfinite(length)) return;

  ++num_steps_;
  const auto steps = static_cast<float>(num_steps_);
  const float scale = std::min(1.0f, kLargestSlope / (static_cast<float>(length) + 1e-12f));
  const float rate = kLearningRate * std::min(1.0f, steps / 100) * std::max(time_left, 0.01f);
  const float mean_so_far = 1 - std::pow(0.9f, steps), square_so_far = 1 - std::pow(0.99f, steps);
  for (std::size_t i = 0; i < values_.size(); ++i) {
    const float slope = slopes[i] * scale;
    mean_[i] += 0.1f * (slope - mean_[i]);
    square_[i] += 0.01f * (slope * slope - square_[i]);
    change_[i] = mean_[i] / mean_so_far / (std::sqrt(square_[i] / square_so_far) + kSmallestSlope);
  }
  ForEachLayer(ArrangeWeights(values_.data()), [&](const Layer& layer) { Center(layer); });
  for (std::size_t i = 0; i < values_.size(); ++i) {
    values_[i] -= rate * change_[i];
    average_[i] += (num_steps_ < 300 ? 0.02f : 0.003f) * (values_[i] - average_[i]);
  }
}

// Features are never negative: if all weights of an output grew together, so would all features, layer by layer. So
// the weights of each output keep their sum.
void Optimizer::Center(const Layer& layer) {
  float* change = change_.data() + (layer.weights - values_.data());
  const std::ptrdiff_t num_inputs = (layer.bias - layer.weights) / layer.out_channels;
  for (int output = 0; output < layer.out_channels; ++output) {
    float sum = 0;
    for (std::ptrdiff_t i = 0; i < num_inputs; ++i) sum += change[i * layer.out_channels + output];
    const float mean = sum / static_cast<float>(num_inputs);
    for (std::ptrdiff_t i = 0; i < num_inputs; ++i) change[i * layer.out_channels + output] -= mean;
  }
}

}  // namespace oidn::training
