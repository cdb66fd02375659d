#pragma once

#include "world/Forward.h"

namespace su {

class InstanceLights;

// Notice in the context: the images of a scene document have come. Those that are missing may still come with the
// host's next messages.
struct ImagesMerged {};

// Brings what the user had set up, as read from the model's scene document, back on top of the model that was just
// mirrored. Materials and lights are matched by their persistent ids; those that the model no longer has are dropped,
// unless a light goes on under another id.
void MergeSceneData(const world::World& source, world::World& destination, InstanceLights& lights);

}  // namespace su
