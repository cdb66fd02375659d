#pragma once

#include <algorithm>

#include "Kernels.h"

// The least share of a sun that strays in a filter outshines the sky around it. So the network sees highlights only up
// to a limit, and they get the rest back afterwards.
namespace oidn {

// Some hundred times the middle tones.
constexpr float kBrightest = 48;

inline float Peak(Pixel color) { return std::max({color[0], color[1], color[2]}); }

inline Pixel LimitHighlight(Pixel color) { return color * (kBrightest / std::max(Peak(color), kBrightest)); }

// What the network has taken away was a firefly, and stays away.
inline Pixel RestoreHighlight(Pixel denoised, Pixel original) {
  const float kept = std::clamp(2.5f * Peak(denoised) / kBrightest - 0.75f, 0.0f, 1.0f);
  return denoised + kept * (original - LimitHighlight(original));
}

}  // namespace oidn
