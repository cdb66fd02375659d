#pragma once

#include "world/rendering/RenderMethod.h"

namespace gui {

// Samples and bounces that go together.
struct RenderQualityPresets {
  enum class Type : int { kCustom, kDraft, kPreview, kFinal, kHigh };

  // The preset whose values the settings have, exactly.
  static Type Resolve(const world::RenderMethodData& settings);

  // False, and nothing changes, for a value that is no preset.
  static bool Apply(world::RenderMethodData& settings, Type type);
};

}  // namespace gui
