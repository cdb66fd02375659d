#pragma once

#include <optional>

#include "widgets/SceneEditorLayout.h"
#include "world/Entity.h"

namespace gui {

// Tag of a texture whose panel is open, wherever it is shown.
struct DrawTextureEditorOpen {};

struct TextureEditorParams {
  const char* label;
  world::World& world;
  std::optional<world::Entity> entity;  // without a texture there is no row
  const char* tooltip = nullptr;
  const TextureEditorParams* user = nullptr;  // the editor of the pattern whose input this is
};

// One input of a material or a pattern: a line with its value, or a panel with everything that a texture of its kind
// has. Marks the texture dirty and returns true when the user changed it or one of its inputs.
bool DrawTextureEditor(TextureEditorParams&& params);

}  // namespace gui
