/*
 * Updates the network's weights from their gradients. Step first refreshes a momentum for all
 * values, then walks the layers: larger filters take an orthogonalized step, while filters of size
 * 1 and biases take one scaled by each value's own gradients. At the end it moves the running
 * average toward the new values.
 */
#include "Optimizer.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <utility>

#include "Kernels.h"

namespace oidn::training {
namespace {

constexpr float kMuonRate = 3e-3f, kAdamRate = 7e-4f;
constexpr float kWeightDecay = 0.02f;
constexpr float kWarmUpSteps = 50;

// Row by row.
using Matrix = std::vector<float>;

// `b` has so many columns, a multiple of kGroup.
Matrix Multiply(const Matrix& a, const Matrix& b, int columns) {
  const int inner = static_cast<int>(b.size()) / columns, rows = static_cast<int>(a.size()) / inner;
  Matrix product(static_cast<std::size_t>(rows) * columns);
  const std::vector<float> no_bias(columns);
  const float* input = a.data();
  // A convolution with one tap is a matrix product: each row of `a` acts as a pixel with `inner`
  // channels.
  GetKernels().convolve({.num_taps = 1,
                         .inputs = &input,
                         .in_channels = inner,
                         .weights = b.data(),
                         .bias = no_bias.data(),
                         .output = product.data(),
                         .out_channels = columns,
                         .width = rows});
  return product;
}

// Brings all singular values near 1 by Newton-Schulz iterations, so that a step goes as far in the directions in which
// the gradient is weak as in the few in which it is strong.
Matrix Orthogonalize(Matrix x, int columns) {
  // Starting above 0 avoids a division by zero when the momentum is all zeros. Dividing by the
  // norm brings the singular values to at most 1, where the iterations start.
  float square = 1e-30f;
  for (const float value : x) square += value * value;
  for (float& value : x) value /= std::sqrt(square);

  const int rows = static_cast<int>(x.size()) / columns;
  Matrix transposed(x.size());
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < columns; ++column) transposed[column * rows + row] = x[row * columns + column];
  }
  // Each iteration multiplies by a polynomial of the small Gram matrix; the factors are collected and applied at once.
  Matrix gram = Multiply(transposed, x, columns), factors;
  for (int iteration = 0; iteration < 5; ++iteration) {
    Matrix factor = Multiply(gram, gram, columns);
    // A singular value s is multiplied by 2.0315 s^4 - 4.7750 s^2 + 3.4445. Tiny ones grow about
    // 3.4 times per iteration, while s = 1 becomes 0.701.
    for (std::size_t i = 0; i < factor.size(); ++i) factor[i] = 2.0315f * factor[i] - 4.7750f * gram[i];
    for (int i = 0; i < columns; ++i) factor[i * columns + i] += 3.4445f;
    // The factor is symmetric, so this is the Gram matrix of x * factor without computing that
    // larger product.
    gram = Multiply(Multiply(factor, gram, columns), factor, columns);
    factors = factors.empty() ? factor : Multiply(factors, factor, columns);
  }
  return Multiply(x, factors, columns);
}

}  // namespace

Optimizer::Optimizer(std::vector<float> values)
    : values_(std::move(values)), average_(values_), momentum_(values_.size()), second_moment_(values_.size()) {}

void Optimizer::Step(const std::vector<float>& gradients, float time_left) {
  // Counting before use makes the first step 1; at 0 the correction in `adam` would divide by
  // zero.
  const auto steps = static_cast<float>(++num_steps_);
  const float schedule = std::min(1.0f, steps / kWarmUpSteps) * std::max(time_left, 0.01f);
  for (std::size_t i = 0; i < values_.size(); ++i) momentum_[i] += 0.1f * (gradients[i] - momentum_[i]);

  const auto muon = [&](std::ptrdiff_t begin, std::ptrdiff_t end, int columns) {
    const Matrix step = Orthogonalize({momentum_.begin() + begin, momentum_.begin() + end}, columns);
    for (auto i = begin; i < end; ++i)
      values_[i] -= schedule * kMuonRate * (step[i - begin] + kWeightDecay * values_[i]);
  };
  const auto adam = [&](std::ptrdiff_t begin, std::ptrdiff_t end) {
    // Corrects for moments that start at 0. In step 1 the momentum is 0.1 g and the root of the
    // second moment 0.1 |g|, and the correction is 0.1 / 0.1 = 1, so the step has full length.
    const float rate = schedule * kAdamRate * std::sqrt(1 - std::pow(0.99f, steps)) / (1 - std::pow(0.9f, steps));
    for (auto i = begin; i < end; ++i) {
      second_moment_[i] += 0.01f * (gradients[i] * gradients[i] - second_moment_[i]);
      values_[i] -= rate * (momentum_[i] / (std::sqrt(second_moment_[i]) + 1e-9f) + kWeightDecay * values_[i]);
    }
  };
  ForEachLayer(ArrangeWeights(values_.data()), [&](const Layer& layer) {
    // Offsets let the same ranges index the moments and gradients. Each layer's bias must directly
    // follow its weights, as it marks their end.
    const std::ptrdiff_t weights = layer.weights - values_.data(), bias = layer.bias - values_.data();
    if (layer.size == 1) {
      adam(weights, bias);
    } else {
      muon(weights, bias, layer.out_channels);
    }
    adam(bias, bias + layer.out_channels);
  });

  // Early averages forget the initial values quickly: the share is 10 / 11 in step 1 and settles
  // at 0.005 from step 1990.
  const float share = std::max(10 / (steps + 10), 0.005f);
  for (std::size_t i = 0; i < values_.size(); ++i) average_[i] += share * (values_[i] - average_[i]);
}

}  // namespace oidn::training
