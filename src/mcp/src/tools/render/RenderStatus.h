#pragma once

#include <optional>
#include <string>

#include "tools/Tool.h"
#include "world/rendering/EngineState.h"

namespace mcp {

world::RenderState GetRenderState(const world::World& world);

// The name of the file whose scene is on its way, if there is one.
std::optional<std::string> GetLoadingFile(const world::World& world);

// Fails a call that needs what a file will bring.
void RequireLoadedFile(const world::World& world);

// How far the render is, and whether it shows the scene as it is now.
json GetRenderStatus(const world::World& world);

}  // namespace mcp
