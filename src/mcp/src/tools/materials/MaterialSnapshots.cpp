#include "tools/materials/MaterialSnapshots.h"

#include <unordered_map>
#include <utility>
#include <vector>

#include "tools/Entities.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"

namespace mcp {
namespace {

struct MaterialSnapshot {
  world::Material material;
  std::vector<std::pair<util::UUID, world::Texture>> textures;
};

// Context value.
struct MaterialSnapshots {
  std::unordered_map<util::UUID, MaterialSnapshot> by_material;
};

}  // namespace

void SnapshotMaterial(world::World& world, world::ConstEntity material) {
  auto& snapshots = world.ctx().emplace<MaterialSnapshots>().by_material;
  if (snapshots.contains(material.Get<util::UUID>())) return;

  MaterialSnapshot& snapshot = snapshots[material.Get<util::UUID>()];
  snapshot.material = material.Get<world::Material>();
  for (const util::UUID id : snapshot.material.GetTextureIds()) {
    if (const auto* texture = FindComponent<world::Texture>(world, id)) snapshot.textures.emplace_back(id, *texture);
  }
}

bool RestoreMaterial(world::World& world, world::Entity material) {
  const auto snapshot = world.ctx().emplace<MaterialSnapshots>().by_material.extract(material.Get<util::UUID>());
  if (!snapshot) return false;

  for (const auto& [id, texture] : snapshot.mapped().textures) {
    const auto existing = world.GetByUUID(id);
    const world::Entity entity = existing ? *existing : world.CreateEntity(id, "");
    entity.EmplaceOrReplace<world::Texture>(texture);
    entity.MarkDirty();
  }
  material.Get<world::Material>() = snapshot.mapped().material;
  material.MarkDirty();
  return true;
}

}  // namespace mcp
