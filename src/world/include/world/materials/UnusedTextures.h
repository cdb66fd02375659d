#pragma once

#include "world/Forward.h"

namespace world {

// Deletes the textures and images that no material and no environment is made of. Editing leaves them behind, and a
// scene document holds all that there are.
void DeleteUnusedTexturesAndImages(World& world);

}  // namespace world
