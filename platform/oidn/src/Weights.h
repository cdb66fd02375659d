#pragma once

namespace oidn {

// A convolution of the trained network.
struct Layer {
  int in_channels;
  int out_channels;
  int size;                        // of its window: 3 or 1
  const float* weights = nullptr;  // [row][column][in channel][out channel]
  const float* bias = nullptr;
};

// The network looks at the picture on four scales, each half the size of the one before: twice on the way down and once
// on the way up, where it joins what it saw on both. Then it advises how to average the pixels on five scales, from
// full size on.
struct Weights {
  static constexpr int kFine = 32, kMiddle = 48, kCoarse = 64;

  Layer down[4][2] = {{{16, kFine, 3}, {kFine, kFine, 3}},
                      {{kFine, kMiddle, 3}, {kMiddle, kMiddle, 3}},
                      {{kMiddle, kCoarse, 3}, {kCoarse, kCoarse, 3}},
                      {{kCoarse, kCoarse, 3}, {kCoarse, kCoarse, 3}}};
  Layer up[3] = {{2 * kCoarse, kCoarse, 3}, {kCoarse + kMiddle, kMiddle, 3}, {kMiddle + kFine, kFine, 3}};
  Layer trust = {kFine, 16, 1};
  Layer advice[5] = {{kFine, 128, 1}, {kFine, 32, 1}, {kMiddle, 32, 1}, {kCoarse, 32, 1}, {kCoarse, 32, 1}};
};

// In the order of the file.
template <typename WeightsT, typename Function>
void ForEachLayer(WeightsT&& weights, const Function& function) {
  for (auto& scale : weights.down) {
    for (auto& layer : scale) function(layer);
  }
  for (auto& layer : weights.up) function(layer);
  function(weights.trust);
  for (auto& layer : weights.advice) function(layer);
}

// The layers of a network whose numbers follow each other from here on.
Weights ArrangeWeights(const float* values);
constexpr int kNumWeights = 343872;

// The trained network that is compiled in.
const Weights& GetWeights();

}  // namespace oidn
