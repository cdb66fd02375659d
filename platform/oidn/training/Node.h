#pragma once

#include <cstddef>
#include <vector>

#include "Kernels.h"

namespace oidn::training {

// A map of features or a picture, with a border as wide as the filters' window needs, and the gradient of the loss
// for each of its values.
struct Node {
  static constexpr int kBorder = kWindow / 2;

  Node(int width, int height, int channels)
      : width(width),
        height(height),
        channels(channels),
        values(static_cast<std::size_t>(width + 2 * kBorder) * (height + 2 * kBorder) * channels),
        gradients(values.size()) {}

  float* At(int x, int y) { return &values[Index(x, y)]; }
  const float* At(int x, int y) const { return &values[Index(x, y)]; }
  float* GradientAt(int x, int y) { return &gradients[Index(x, y)]; }
  const float* GradientAt(int x, int y) const { return &gradients[Index(x, y)]; }

  std::size_t Index(int x, int y) const {
    return (static_cast<std::size_t>(y + kBorder) * (width + 2 * kBorder) + x + kBorder) * channels;
  }

  int width, height, channels;
  std::vector<float> values, gradients;
};

}  // namespace oidn::training
