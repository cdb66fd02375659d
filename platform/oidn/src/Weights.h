#pragma once

#include "PixelFeatures.h"

namespace oidn {

// A convolution of the trained network.
struct Layer {
  int in_channels;
  int out_channels;
  int size;                        // of its window: 3 or 1
  const float* weights = nullptr;  // [row][column][in channel][out channel]
  const float* bias = nullptr;
};

// A U-Net: its encoder looks at the picture on four scales, each half the size of the one before, and its decoder joins
// by skip connections what it saw on two of them. Then it predicts the kernels that average the pixels on five scales,
// from full size on, and how to smooth the result.
struct Weights {
  static constexpr int kFine = 32, kMiddle = 48, kCoarse = 64;

  Layer down[4][2] = {{{kSeenChannels, kFine, 3}, {kFine, kFine, 3}},
                      {{kFine, kMiddle, 3}, {kMiddle, kMiddle, 3}},
                      {{kMiddle, kCoarse, 3}, {kCoarse, kCoarse, 3}},
                      {{kCoarse, kCoarse, 3}, {kCoarse, kCoarse, 3}}};
  Layer up[3][2] = {{{2 * kCoarse, kCoarse, 3}, {kCoarse, kCoarse, 3}},
                    {{kCoarse + kMiddle, kMiddle, 3}, {kMiddle, kMiddle, 3}},
                    {{kMiddle + kFine, kFine, 3}, {kFine, kFine, 3}}};
  Layer trust = {kFine, 16, 1};
  Layer advice[5] = {{kFine, 128, 1}, {kFine, 32, 1}, {kMiddle, 32, 1}, {kCoarse, 32, 1}, {kCoarse, 32, 1}};
  Layer smoothing = {kFine, 128, 1};
};

// In the order of the file.
template <typename WeightsT, typename Function>
constexpr void ForEachLayer(WeightsT&& weights, const Function& function) {
  for (auto& scale : weights.down) {
    for (auto& layer : scale) function(layer);
  }
  for (auto& scale : weights.up) {
    for (auto& layer : scale) function(layer);
  }
  function(weights.trust);
  for (auto& layer : weights.advice) function(layer);
  function(weights.smoothing);
}

// The layers of a network whose numbers follow each other from here on.
Weights ArrangeWeights(const float* values);
constexpr int kNumWeights = [] {
  int count = 0;
  ForEachLayer(Weights(), [&count](const Layer& layer) {
    count += (layer.size * layer.size * layer.in_channels + 1) * layer.out_channels;
  });
  return count;
}();

// The trained network that is compiled in.
const Weights& GetWeights();

}  // namespace oidn
