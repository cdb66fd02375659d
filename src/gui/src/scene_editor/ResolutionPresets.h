#pragma once

#include "cgmath/Size.h"

namespace gui {

// Shapes and sizes of the picture. What comes out has sides within world::kResolutionRange. `Apply…` returns false, and
// nothing changes, for a value that is no preset.
struct ResolutionPresets {
  enum class AspectRatio : int { kCustom, k16To9, k3To2, k4To3, k1To1, k4To5, k9To16, k2To1 };
  enum class Size : int { kCustom, kHd, kFullHd, kQhd, k4K };

  // A pixel more or less doesn't matter.
  static AspectRatio ResolveAspectRatio(const cgmath::Size<int>& size);
  // Keeps the long side.
  static bool ApplyAspectRatio(cgmath::Size<int>& size, AspectRatio ratio);

  // By the long side.
  static Size ResolveSize(const cgmath::Size<int>& size);
  // Keeps the shape.
  static bool ApplySize(cgmath::Size<int>& size, Size preset);

  // As far as the range lets the picture keep its shape.
  static cgmath::Size<int> Scale(const cgmath::Size<int>& size, double factor);

  static cgmath::Size<int> Clamp(const cgmath::Size<int>& size);
};

}  // namespace gui
