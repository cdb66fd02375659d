#pragma once

#include <cstdint>

namespace oidn::training {

// Renders of one view of a random scene by the product's own path tracer, as half floats. Their middle tones lie where
// the network expects them.
struct View {
  static constexpr int kSize = 96;
  using Image = std::uint16_t[kSize][kSize][3];

  // They are independent of each other, so that each can be the target for the others. The longest comes first.
  static constexpr int kNumRenders = 6;
  int samples[kNumRenders];
  Image renders[kNumRenders];
};

// False for scenes that are dark, dull, or too noisy to learn from.
bool RenderRandomView(std::uint64_t seed, View& view);

}  // namespace oidn::training
