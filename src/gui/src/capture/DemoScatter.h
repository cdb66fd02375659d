#pragma once

#include "world/Forward.h"

namespace gui {

// Strews the scene's two smallest meshes over its largest object, and selects that scatter. False when the scene has
// too little geometry.
bool CreateDemoScatter(world::World& world);

}  // namespace gui
