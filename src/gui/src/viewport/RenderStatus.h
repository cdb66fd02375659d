#pragma once

#include "world/Forward.h"

namespace world {
struct ToneMappedResult;
}

namespace gui {

// The line below the picture: how far the render is, and the pixel under the mouse.
void DrawRenderStatus(const world::World& world, const world::ToneMappedResult& result);

}  // namespace gui
