#pragma once

#include <vector>

#include "util/UUID.h"
#include "world/Forward.h"

namespace world {

// Deletes the textures and images that no material and no environment is made of. Editing leaves them behind, and a
// scene document holds all that there are.
void DeleteUnusedTexturesAndImages(World& world);
// Looks at some of them only.
void DeleteUnusedTexturesAndImages(World& world, const std::vector<util::UUID>& candidates);

// Empties the image cache but for the images of the world. Files can be read again, and the host sends its pictures
// with their materials.
void ForgetUnusedImages(const World& world);

// Notice in the context: textures or images were deleted, mostly with their material.
struct MaterialDeleted {};

}  // namespace world
