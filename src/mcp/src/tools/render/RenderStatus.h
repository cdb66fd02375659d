#pragma once

#include "tools/Tool.h"
#include "world/rendering/EngineState.h"

namespace mcp {

world::RenderState GetRenderState(const world::World& world);

// How far the render is, and whether it shows the scene as it is now.
json GetRenderStatus(const world::World& world);

}  // namespace mcp
