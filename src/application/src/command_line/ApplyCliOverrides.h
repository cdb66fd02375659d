#pragma once

#include "application/CommandLineOptions.h"
#include "world/Forward.h"

namespace application {

// Changes the single settings that the options name. The world must have a camera and a render method.
void ApplyCliOverrides(const CommandLineOptions& options, world::World& world);

}  // namespace application
