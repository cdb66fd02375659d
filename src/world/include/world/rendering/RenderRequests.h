#pragma once

#include "util/Path.h"

// Context values that ask the path tracer for something. Each is erased when it was handled.
namespace world {

struct StartRenderingRequest {};
struct PauseRenderingRequest {};
struct ResumeRenderingRequest {};

// The device settings may have changed.
struct UpdateRenderDevicesRequest {};

// Writes one Graphviz file for each shader into the folder.
struct DumpShaderGraphsInDotFormatRequest {
  util::Path path;
};

}  // namespace world
