#pragma once

#include "util/Path.h"
#include "world/Forward.h"

namespace world {

// The path below the folder, empty when the path leads out of it.
util::Path GetPathInside(const util::Path& folder, const util::Path& path);

// Where a scene in the folder expects the image that it names so. "C:/..." is a full path on every system.
util::Path GetExpectedPath(const util::Path& folder, const util::Path& path);

// A pack may only name images of its own. A path that leads out of its folder stands for the file of that name in the
// folder for images. Keys are paths too: a relative one would mean the images of every pack that uses it.
void ConfineToFolder(const util::Path& folder, util::Path& path);

// Which files a document may name as its images.
enum class ImageScope { kAnywhere, kFolder };

// Finds the images that are named relative to the model: below its folder, or in the "images" folder there. With
// kAnywhere, one that isn't where it is expected may still be where the scene knew it: a model that is saved elsewhere
// leaves its images behind, while a copied folder has its own. `model` is the model's file or its folder.
void ResolveImagePaths(World& world, const util::Path& model, ImageScope scope);

}  // namespace world
