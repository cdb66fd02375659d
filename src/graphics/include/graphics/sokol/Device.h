#pragma once

#include "sokol_gfx.h"

namespace graphics::sokol {

// Starts the GPU device on the current OpenGL context; what it reports goes to the log. Returns whether it runs.
// `sg_shutdown` ends it, after `FinishReadbacks`.
bool StartDevice(const sg_environment& environment = {});

}  // namespace graphics::sokol
