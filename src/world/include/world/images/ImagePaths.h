#pragma once

#include "util/Path.h"
#include "world/Forward.h"

namespace world {

// The path below the folder, empty when the path leads out of it.
util::Path GetPathInside(const util::Path& folder, const util::Path& path);

// Finds the images that are named relative to the model: below its folder, or in the "images" folder there. `model` is
// the model's file or its folder.
void ResolveImagePaths(World& world, const util::Path& model);

}  // namespace world
