#pragma once

#include <functional>

#include "graphics/sokol/Readback.h"
#include "tools/Tool.h"

namespace mcp {

// Whether the window has a picture to show.
bool HasRender(const world::World& world);

// Reads that picture back from the GPU. `finish` gets it, or a failed read-back, with the status that describes it.
ToolContinuation DownloadRender(const world::World& world,
                                std::function<ToolResult(const graphics::sokol::ImageReadback&, json status)> finish);

}  // namespace mcp
