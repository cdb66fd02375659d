#pragma once

#include "world/Forward.h"

namespace su {

// Brings what the user had set up, as read from the model's scene document, back on top of the model that was just
// mirrored. Materials and lights are matched by their persistent ids; those that the model no longer has are dropped.
void MergeSceneData(const world::World& source, world::World& destination);

}  // namespace su
