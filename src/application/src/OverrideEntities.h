#pragma once

#include <optional>
#include <string>

#include "world/World.h"

// The entities that overrides of a scene change or add.
namespace application {

// The entity that holds a setting of the scene: the newest, if there are several.
template <class Component>
std::optional<world::Entity> FindFirst(world::World& world) {
  const auto view = world.template view<Component>();
  if (view.empty()) return std::nullopt;
  return world.GetEntity(*view.begin());
}

// Scenes from files have no such settings of their own.
world::Entity FindOrCreateBloomGlare(world::World& world);

// An image that will be read from a file. Returns its id.
util::UUID CreateOverrideImage(world::World& world, const std::string& path);

}  // namespace application
