#pragma once

#include <functional>
#include <optional>

#include "tools/Tool.h"
#include "world/sketchup/SketchUpRequests.h"

namespace mcp {

// Has SketchUp add, move or remove one of its lights, and waits until the scene shows it. `answer` gets the light, or
// none for one that was removed. The world must hold world::SketchUpLightRequests.
ToolContinuation AskSketchUp(world::World& world, world::SketchUpLightRequest request,
                             std::function<ToolResult(world::World&, std::optional<world::Entity> light)> answer);

}  // namespace mcp
