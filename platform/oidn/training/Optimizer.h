#pragma once

#include <vector>

#include "Weights.h"

namespace oidn::training {

// Improves the network's weights step by step (Adam), with an average over the last steps as the result.
class Optimizer {
 public:
  explicit Optimizer(std::vector<float> values);

  const std::vector<float>& GetValues() const { return values_; }
  const std::vector<float>& GetAverage() const { return average_; }

  // `slopes` say how the loss grows with each weight. The steps get shorter with the time that is left, from 1 to 0.
  void Step(const std::vector<float>& slopes, float time_left);

 private:
  void Center(const Layer& layer);

  std::vector<float> values_, average_, mean_, square_, change_;
  long num_steps_ = 0;
};

}  // namespace oidn::training
