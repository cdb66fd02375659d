#pragma once

#include <functional>
#include <memory>

#include "graphics/sokol/Readback.h"
#include "tools/Tool.h"

namespace mcp {

// Whether the window has a picture to show.
bool HasRender(const world::World& world);

using Download = std::shared_ptr<const graphics::sokol::ImageReadback>;

// Reads that picture back from the GPU. `finish` gets it, or a failed read-back, with the status that describes it.
ToolContinuation DownloadRender(const world::World& world,
                                std::function<ToolOutcome(const Download&, json status)> finish);

}  // namespace mcp
