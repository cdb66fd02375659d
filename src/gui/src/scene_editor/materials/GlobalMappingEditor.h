#pragma once

#include "world/Forward.h"

namespace gui {

// Sets the projection of all image textures of a material at once. Returns true when the user is done.
bool DrawGlobalMappingEditor(world::World& world, world::Entity material);

}  // namespace gui
