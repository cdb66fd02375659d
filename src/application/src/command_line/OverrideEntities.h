#pragma once

#include <string>

#include "world/Find.h"
#include "world/World.h"

// The entities that overrides of a scene change or add.
namespace application {

// The settings in use. A scene that has none of the kind gets those that it is rendered with.
template <class Settings>
world::Entity FindOrCreateSettings(world::World& world) {
  if (const auto entity = world::FindNewestEntity<Settings>(world)) return *entity;
  const world::Entity entity = world.CreateEntity("");
  entity.Emplace<Settings>();
  return entity;
}

// An image that will be read from a file. Returns its id.
util::UUID CreateOverrideImage(world::World& world, const std::string& path);

}  // namespace application
