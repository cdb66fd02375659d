#pragma once

#include "widgets/SceneEditorLayout.h"
#include "world/Forward.h"

namespace gui {

// Tag of a material whose normal map's panel is open.
struct DrawNormalEditorOpen {};

// The section "Normal Map". Makes the texture when the user first loads an image. True on a change.
bool DrawNormalMapEditor(world::World& world, world::Entity material, SceneEditorLayout& layout);

}  // namespace gui
