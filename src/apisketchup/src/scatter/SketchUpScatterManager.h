#pragma once

#include <map>
#include <optional>
#include <unordered_set>
#include <utility>

#include "geometry/ModelTables.h"
#include "world/scatter/ScatterSources.h"

namespace su {

// Tells every scatter what its inputs stand for in the host's model: a surface is some objects, and what is strewn is a
// prototype, one mesh for a definition in one material, which all scatters share.
class SketchUpScatterManager {
 public:
  SketchUpScatterManager(world::World& world, const ModelTables& tables) : world_(world), tables_(tables) {}

  // Once a frame, when the geometry is up to date and its marks are still there.
  void Update();
  // Deletes the scatters too.
  void Clear();

 private:
  struct Prototype {
    util::UUID mesh_id{0};
    cgmath::Bounds3f bounds;
    std::unordered_set<util::UUID> dependencies;
    bool used = false;  // in this update
  };

  void Resolve(world::Entity scatter);
  std::optional<world::ScatterObjectSource> ResolveObject(const world::ScatterInput& input, std::size_t index);
  const Prototype& GetPrototype(world::Entity definition, std::optional<util::UUID> material);
  bool IsOutdated(const Prototype& prototype) const;
  void DeleteUnusedPrototypes();

  world::World& world_;
  const ModelTables& tables_;
  std::map<std::pair<int, util::UUID>, Prototype> prototypes_;  // by definition and material
};

}  // namespace su
