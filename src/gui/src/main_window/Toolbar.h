#pragma once

#include "world/Forward.h"

namespace gui {

// The strip of icon buttons below the menu bar. Returns its height.
float DrawToolbar(world::World& world, bool can_save, float menu_bar_height);

}  // namespace gui
