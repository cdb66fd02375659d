#pragma once

#include "world/Forward.h"

namespace gui {

// The form with which a material goes into the user's library. It remembers its entries for each material. Returns
// true when the user sent it, which leaves a world::MaterialSaveRequest on the material.
bool DrawMaterialSavePanel(const world::World& world, world::Entity material);

}  // namespace gui
