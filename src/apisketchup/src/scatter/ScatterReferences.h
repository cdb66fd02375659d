#pragma once

#include <optional>
#include <vector>

#include "world/Entity.h"
#include "world/scatter/Scatter.h"

// Finds what a scatter names by persistent id and name in the mirror of the host's model.
namespace su {

// By persistent id, or else by name.
std::optional<util::UUID> FindMaterial(world::World& world, const world::ScatterMaterialRef& ref);
std::optional<world::Entity> FindDefinition(world::World& world, const world::ScatterRef& ref);

// The objects that carry the faces of a surface. The name counts only where there is no persistent id.
std::vector<util::UUID> FindSurfaceObjects(world::World& world, const world::ScatterRef& ref);

}  // namespace su
