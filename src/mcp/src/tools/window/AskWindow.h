#pragma once

#include <functional>

#include "tools/Tool.h"
#include "world/app/UiAutomation.h"

namespace mcp {

// Puts a request in the window's queue. `answer` gets it once it was served without an error. It is withdrawn when the
// call ends before that, and the window lets go of what it holds down.
ToolContinuation AskWindow(world::World& world, world::UiAutomationRequest request,
                           std::function<ToolResult(const world::UiAutomationRequest&)> answer);

}  // namespace mcp
