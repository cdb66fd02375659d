#pragma once

#include <functional>

#include "tools/Tool.h"
#include "world/rendering/Picking.h"

namespace mcp {

// Asks the render engine what lies at a point of the picture, given in fractions from its top left corner. `answer`
// also gets a miss.
ToolContinuation Pick(const world::World& world, double x, double y,
                      std::function<ToolResult(world::World&, const world::PickingResult&)> answer);

}  // namespace mcp
