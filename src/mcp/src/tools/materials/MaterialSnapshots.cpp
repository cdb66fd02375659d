/*
 * Keeps copies of materials and their textures in the context of the world, so that a change can
 * be taken back. A snapshot goes to two stores: the first state of a material by its id, and
 * states under the answer that described them. Restoring writes a copy back into the world and
 * marks what it touched dirty.
 */
#include "tools/materials/MaterialSnapshots.h"

#include <unordered_map>
#include <utility>
#include <vector>

#include "tools/Entities.h"
#include "tools/TakeBack.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"

namespace mcp {
namespace {

struct MaterialSnapshot {
  world::Material material;
  std::vector<std::pair<util::UUID, world::Texture>> textures;
};

// Context value: the states before the first changes.
struct OriginalMaterials {
  std::unordered_map<util::UUID, MaterialSnapshot> by_material;
};

MaterialSnapshot TakeSnapshot(const world::World& world, const world::Material& material) {
  MaterialSnapshot snapshot{material, {}};
  for (const util::UUID id : material.GetTextureIds()) {
    if (const auto* texture = world::FindComponent<world::Texture>(world, id))
      snapshot.textures.emplace_back(id, *texture);
  }
  return snapshot;
}

void Restore(world::World& world, world::Entity material, const MaterialSnapshot& snapshot) {
  for (const auto& [id, texture] : snapshot.textures) {
    const auto existing = world.GetByUUID(id);
    // A texture deleted since is created again under its old id, so that the ids in the restored
    // material still find it.
    const world::Entity entity = existing ? *existing : world.CreateEntity(id, "");
    entity.EmplaceOrReplace<world::Texture>(texture);
    entity.MarkDirty();
  }
  material.Get<world::Material>() = snapshot.material;
  material.MarkDirty();
}

}  // namespace

void SnapshotMaterial(world::World& world, world::ConstEntity material, const json& answer) {
  const MaterialSnapshot snapshot = TakeSnapshot(world, material.Get<world::Material>());
  // try_emplace leaves an existing entry alone, so a second change doesn't overwrite the state
  // before the first. RestoreMaterial without an answer takes the entry out, and the next snapshot
  // starts anew.
  world.ctx().emplace<OriginalMaterials>().by_material.try_emplace(material.Get<util::UUID>(), snapshot);
  world.ctx().emplace<AnsweredStates<MaterialSnapshot>>().Add(answer, snapshot);
}

bool RestoreMaterial(world::World& world, world::Entity material) {
  const auto original = world.ctx().emplace<OriginalMaterials>().by_material.extract(material.Get<util::UUID>());
  if (original) Restore(world, material, original.mapped());
  return !original.empty();
}

bool RestoreMaterial(world::World& world, world::Entity material, const json& answer, const json& current) {
  const auto* states = world.ctx().find<AnsweredStates<MaterialSnapshot>>();
  const MaterialSnapshot* found = states ? states->Find(answer) : nullptr;
  if (!found) return false;

  // Copied first, because SnapshotMaterial adds to the store that `found` points into.
  const MaterialSnapshot snapshot = *found;
  SnapshotMaterial(world, material, current);
  Restore(world, material, snapshot);
  return true;
}

}  // namespace mcp
