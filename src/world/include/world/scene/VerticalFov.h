#pragma once

#include "cgmath/Size.h"
#include "world/Forward.h"

namespace world {

// Tag of a camera whose view came from a SketchUp file. Its angle is that of the picture's height, so that a wider
// picture shows more at the sides and cuts nothing off.
struct VerticalFov {};

// For a camera with the tag, after its resolution was `before`. An angle that the user overrides stays.
void KeepVerticalFov(Entity camera, cgmath::Size<int> before);

}  // namespace world
