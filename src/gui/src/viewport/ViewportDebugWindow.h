#pragma once

#include "world/Forward.h"

namespace world {
struct ToneMappedResult;
}

namespace gui {

// Numbers about mouse, picture and frames for developers. Clears `open` when the user closes the window.
void DrawViewportDebugWindow(const world::World& world, const world::ToneMappedResult& result, bool& open);

}  // namespace gui
