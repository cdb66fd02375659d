#pragma once

#include <cstddef>
#include <vector>

#include "PreparedSurface.h"
#include "world/Entity.h"
#include "world/World.h"
#include "world/scatter/ScatterSources.h"

// Where a scatter's surfaces are in the world.
namespace scatter {

// How many of the objects, or of their meshes, don't exist.
std::size_t CountMissingObjects(const world::World& world, const world::ScatterSources& sources);

// Whether an object of the surfaces, or its mesh, was changed.
bool IsSurfaceDirty(const world::World& world, const world::ScatterSources& sources);

// The faces that the scatter covers: those of visible objects, with one of the materials that it is restricted to.
std::vector<SurfaceTriangle> GatherTriangles(const world::World& world, const world::ScatterSources& sources);

}  // namespace scatter
