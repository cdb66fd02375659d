#pragma once

#include "tools/Tool.h"

// The parts of get_scene's answer that other tools change. Each stands in the file of that tool.
namespace mcp {

json GetCamera(const world::World& world);  // null when there is none
json GetEnvironment(const world::World& world);
json GetPostProcessing(const world::World& world);
json GetRenderSettings(const world::World& world);

}  // namespace mcp
