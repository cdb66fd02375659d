#include "world/materials/UnusedTextures.h"

#include <unordered_set>

#include "world/World.h"
#include "world/images/ImageData.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"
#include "world/scene/Environment.h"

namespace world {
namespace {

template <class Component>
void DeleteAllBut(World& world, const std::unordered_set<util::UUID>& used) {
  for (const auto id : world.view<Component>()) {
    if (!used.contains(world.get<util::UUID>(id))) world.DeleteEntity(world.GetEntity(id));
  }
}

}  // namespace

void DeleteUnusedTexturesAndImages(World& world) {
  std::unordered_set<util::UUID> used;
  for (const auto id : world.view<Material>()) {
    const EntityDependencies dependencies = GetMaterialDependencies(world, world.GetEntity(id));
    used.insert(dependencies.texture_ids.begin(), dependencies.texture_ids.end());
    used.insert(dependencies.image_ids.begin(), dependencies.image_ids.end());
  }
  for (const auto id : world.view<EnvironmentData>())
    used.insert(GetEnvironmentDependencies(world, world.GetEntity(id)));

  DeleteAllBut<Texture>(world, used);
  DeleteAllBut<ImageData>(world, used);
}

}  // namespace world
