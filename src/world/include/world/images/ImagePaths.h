#pragma once

#include "util/Path.h"
#include "world/Forward.h"

namespace world {

// The path below the folder, empty when the path leads out of it.
util::Path GetPathInside(const util::Path& folder, const util::Path& path);

// A pack may only name images of its own. A path that leads out of its folder stands for the file of that name in the
// folder for images. Keys are paths too: a relative one would mean the images of every pack that uses it.
void ConfineToFolder(const util::Path& folder, util::Path& path);

// Finds the images that are named relative to the model: below its folder, or in the "images" folder there. `model` is
// the model's file or its folder.
void ResolveImagePaths(World& world, const util::Path& model);

}  // namespace world
