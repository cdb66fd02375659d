#pragma once

#include <cstdint>

namespace oidn::training {

// Renders of one view of a random scene by the product's own path tracer, as half floats. Their middle tones lie where
// the network expects them.
struct View {
  static constexpr int kSize = 128;
  using Image = std::uint16_t[kSize][kSize][3];

  // Independent ones, with so many samples a pixel.
  static constexpr int kNumBatches = 5;
  static constexpr int kSamples[kNumBatches] = {4, 4, 8, 16, 32};
  Image batches[kNumBatches];

  // What the surfaces are like, without noise.
  Image albedo, normals;
};

// False for scenes that are dark, or too noisy to learn from.
bool RenderRandomView(std::uint64_t seed, View& view);

}  // namespace oidn::training
