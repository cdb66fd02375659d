#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "PreparedSurface.h"
#include "world/scatter/Scatter.h"

namespace scatter {

// How many copies each triangle gets, together at most as many as the settings allow. `density` is in copies per square
// metre.
std::vector<std::uint32_t> CountInstances(std::span<const PreparedTriangle> triangles, const world::Scatter& settings,
                                          double density);

}  // namespace scatter
