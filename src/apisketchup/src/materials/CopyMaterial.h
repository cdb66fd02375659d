#pragma once

#include <optional>

#include "world/CopyEntity.h"
#include "world/materials/Material.h"

namespace su {

// Nothing when the destination has it already: textures and images are shared.
template <class Component>
std::optional<world::Entity> CopyDependency(const world::World& source, util::UUID id, world::World& destination) {
  const auto stored = source.GetByUUID(id);
  if (!stored || !stored->Has<Component>() || destination.HasEntityUUID(id)) return std::nullopt;
  const world::Entity copy = world::CopyEntity<Component>(destination, *stored);
  copy.MarkDirty();
  return copy;
}

// Gives a material of the host the settings that it had in another world, with the textures and images that they need.
// What was one of the host's own pictures is now its present one.
void CopyMaterial(const world::World& source, world::ConstEntity stored, world::World& destination,
                  world::Entity material);

}  // namespace su
