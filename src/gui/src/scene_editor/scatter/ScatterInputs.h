#pragma once

#include "widgets/SceneEditorLayout.h"
#include "world/Forward.h"

// The sections with a card for each input of a scatter. True on a change.
namespace gui {

bool DrawScatterSurfaces(world::World& world, world::Entity scatter, SceneEditorLayout& layout);
bool DrawScatterObjects(world::World& world, world::Entity scatter, SceneEditorLayout& layout);

}  // namespace gui
