#pragma once

#include <optional>

#include "world/World.h"

namespace world {

// The entity with this UUID, if there is one and it has all of the components.
template <class... Components>
std::optional<Entity> FindWith(World& world, util::UUID id) {
  const std::optional<Entity> entity = world.GetByUUID(id);
  return entity && entity->Has<Components...>() ? entity : std::nullopt;
}

}  // namespace world
