#pragma once

#include <unordered_map>

#include "util/Path.h"
#include "world/Entity.h"
#include "world/sketchup/SketchUpMaterial.h"

namespace su {

// Keeps with the render material which pictures the host gives it.
void RememberPictures(world::Entity material);

// The textures that take the place of the pictures with these paths. Null stands for none.
using PictureChanges = std::unordered_map<util::Path, const world::SketchUpTexture*>;

// Changes the pictures wherever the render material shows them. Without a successor, a texture becomes plain: the
// host's colour, or the value that it gave to white. `of_host` has the new textures.
void ChangePictures(world::World& world, world::Entity material, const world::SketchUpMaterial& of_host,
                    const PictureChanges& changes);

}  // namespace su
