#pragma once

#include "world/Forward.h"

namespace gui {

// Tag of a material whose section "Coating & Sheen" is open.
struct DrawPbrAdvancedOpen {};

// Everything that can be set in one material.
void DrawMaterialProperties(world::World& world, world::Entity material);

}  // namespace gui
