#pragma once

#include <utility>

#include "world/World.h"

namespace world {

// An entity without a name that carries one component.
template <class Component>
Entity CreateEntityWith(World& world, Component component) {
  const Entity entity = world.CreateEntity("");
  entity.Emplace<Component>(std::move(component));
  return entity;
}

}  // namespace world
