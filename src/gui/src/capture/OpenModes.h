#pragma once

#include <string>
#include <vector>

#include "world/Forward.h"

namespace gui {

// Opens those editors of a material that UiCaptureOptions::open names. Returns whether one of them wasn't open yet.
bool ApplyOpenModes(world::World& world, world::Entity material, const std::vector<std::string>& modes);

}  // namespace gui
