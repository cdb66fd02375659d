#pragma once

#include "world/scatter/Scatter.h"
#include "world/scatter/ScatterSources.h"

namespace scatter {

// Takes out of the sources what the inputs that were removed since stood for. Without a host, as in a scene from a
// file, nobody looks the inputs up again, and removing one is all that can be done to them.
void ForgetRemovedInputs(const world::Scatter& scatter, world::ScatterSources& sources);

}  // namespace scatter
