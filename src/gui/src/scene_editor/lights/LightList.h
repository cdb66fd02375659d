#pragma once

#include <optional>

#include "world/Forward.h"

namespace gui {

// All lights by name, linked ones as one row. It changes world::SelectedLights, and returns the light whose properties
// are to be shown: the primary one, or the first row while none is selected.
std::optional<world::Entity> DrawLightList(world::World& world);

}  // namespace gui
