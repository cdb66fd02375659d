#pragma once

#include <functional>

#include "tools/Tool.h"

namespace mcp {

// The properties of a tool, with wait_for_samples and timeout_seconds added.
json WithWaitProperties(json properties);

// Does the work of such a tool: at once, or when the render of the current scene has the samples that the arguments ask
// for. If these don't come in time, the work is done all the same and its answer says so.
ToolOutcome WaitForSamples(world::World& world, const json& arguments, std::function<ToolOutcome(world::World&)> work);

}  // namespace mcp
