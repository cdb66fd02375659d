#pragma once

#include <optional>

#include "world/World.h"

// A scene has one camera, one environment, one tone mapping and so on. Where there are several of a kind, as after an
// import, the newest is in use.
namespace world {

// Null when there is none.
template <class Component>
const Component* FindNewest(const World& world) {
  const auto view = world.view<const Component>();
  return view.empty() ? nullptr : &world.get<Component>(view.front());
}

// The entity that has it, for those who change it.
template <class Component>
std::optional<Entity> FindNewestEntity(World& world) {
  const auto view = world.view<Component>();
  return view.empty() ? std::nullopt : std::optional(world.GetEntity(view.front()));
}

}  // namespace world
