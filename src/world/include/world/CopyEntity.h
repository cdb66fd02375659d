#pragma once

#include "world/World.h"

namespace world {

namespace detail {

// The entity of the destination that already has the source's UUID, if any. Source and destination must differ.
std::optional<Entity> FindCopy(World& destination, ConstEntity source);

// Gives the copy the source's UUID and name.
void CopyIdentity(World& destination, ConstEntity source, Entity copy);

}  // namespace detail

// Copies an entity of another world with its UUID, its name and those of the listed components that it has. The copy is
// not marked dirty. When the destination has an entity with that UUID, nothing is copied and that one is returned.
template <class... Components>
Entity CopyEntity(World& destination, ConstEntity source) {
  if (const auto existing = detail::FindCopy(destination, source)) return *existing;

  const Entity copy = destination.GetEntity(destination.create());
  (World::CopyComponent<Components>(source.GetRegistry(), destination, source.GetId(), copy.GetId()), ...);
  detail::CopyIdentity(destination, source, copy);
  return copy;
}

}  // namespace world
