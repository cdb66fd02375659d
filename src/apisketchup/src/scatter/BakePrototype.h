#pragma once

#include <memory>
#include <optional>
#include <unordered_set>

#include "cgmath/Bounds.h"
#include "geometry/ModelTables.h"
#include "world/scene/Mesh.h"

namespace su {

struct BakedPrototype {
  std::shared_ptr<const world::TriangleMesh> mesh;
  cgmath::Bounds3f bounds;
  std::unordered_set<util::UUID> dependencies;  // the definitions and meshes that it was made from
};

// What is drawn of a definition and of all that is nested in it, as one mesh in the definition's space. `material` goes
// on the faces that nothing else paints.
BakedPrototype BakePrototype(const world::World& world, const ModelTables& tables, world::Entity definition,
                             std::optional<util::UUID> material);

}  // namespace su
