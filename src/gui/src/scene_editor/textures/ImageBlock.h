#pragma once

#include "world/Forward.h"

namespace gui {

// Thumbnail, file, size and channels of an image entity. The flags are set when the user asks for that.
void DrawImage(world::World& world, world::Entity image, bool& reload, bool& new_image);

// Only its file, with a warning while it has no pixels.
void DrawCompactImage(world::ConstEntity image);

}  // namespace gui
