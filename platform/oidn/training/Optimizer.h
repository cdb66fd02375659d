#pragma once

#include <vector>

#include "Weights.h"

namespace oidn::training {

// Gradient descent: Muon (Jordan et al., 2024) for the convolutions of the U-Net, Adam (Kingma and Ba, 2015) for the
// heads and the biases. The result is an exponential moving average of the weights.
class Optimizer {
 public:
  explicit Optimizer(std::vector<float> values);

  const std::vector<float>& GetValues() const { return values_; }
  const std::vector<float>& GetAverage() const { return average_; }

  // The learning rate decays with the time that is left, from 1 to 0.
  void Step(const std::vector<float>& gradients, float time_left);

 private:
  std::vector<float> values_, average_, momentum_, second_moment_;
  long num_steps_ = 0;
};

}  // namespace oidn::training
