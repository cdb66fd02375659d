#pragma once

#include "PixelFeatures.h"

namespace oidn {

// A convolution of the trained network.
struct Layer {
  int in_channels;
  int out_channels;
  int size;                        // of its kernel: 3 or 1
  const float* weights = nullptr;  // [row][column][in channel][out channel]
  const float* bias = nullptr;
};

// A U-Net (Ronneberger et al., 2015): its encoder looks at the picture on four scales, from half size on, and its
// decoder comes back through them with skip connections. Heads of 1 x 1 convolutions turn its features into a
// confidence for each pixel, the kernels that filter the picture on five scales, and those of a last filter at full
// size.
struct Weights {
  static constexpr int kFine = 32, kMiddle = 48, kCoarse = 64;
  static constexpr int kLast = 64;  // these describe the kernels of 2 x 2 pixels, twice

  Layer encoder[4][2] = {{{kInputChannels, kFine, 3}, {kFine, kFine, 3}},
                         {{kFine, kMiddle, 3}, {kMiddle, kMiddle, 3}},
                         {{kMiddle, kCoarse, 3}, {kCoarse, kCoarse, 3}},
                         {{kCoarse, kCoarse, 3}, {kCoarse, kCoarse, 3}}};
  Layer decoder[3][2] = {{{2 * kCoarse, kCoarse, 3}, {kCoarse, kCoarse, 3}},
                         {{kCoarse + kMiddle, kMiddle, 3}, {kMiddle, kMiddle, 3}},
                         {{kMiddle + kFine, kFine, 3}, {kFine, kLast, 3}}};
  Layer confidence_head = {kLast, 16, 1};
  Layer kernel_heads[5] = {{kLast, 128, 1}, {kLast, 32, 1}, {kMiddle, 32, 1}, {kCoarse, 32, 1}, {kCoarse, 32, 1}};
  Layer output_head = {kLast, 128, 1};
};

// In the order of the file.
template <typename WeightsT, typename Function>
constexpr void ForEachLayer(WeightsT&& weights, const Function& function) {
  for (auto& scale : weights.encoder) {
    for (auto& layer : scale) function(layer);
  }
  for (auto& scale : weights.decoder) {
    for (auto& layer : scale) function(layer);
  }
  function(weights.confidence_head);
  for (auto& layer : weights.kernel_heads) function(layer);
  function(weights.output_head);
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
