#pragma once

#include <optional>
#include <string>
#include <utility>

#include "world/Find.h"
#include "world/World.h"

// How tools name and find what is in the scene.
namespace mcp {

// The digits of the entity's UUID: as a JSON number it would lose some in most clients.
inline std::string GetId(world::ConstEntity entity) { return std::to_string(entity.Get<util::UUID>().Value()); }

inline const std::string& GetEntityName(world::ConstEntity entity) { return entity.Get<world::EntityName>().name; }

// Null when the entity is gone or has no such component.
template <class Component, class World>
auto* FindComponent(World& world, util::UUID id) {
  const auto entity = world.GetByUUID(id);
  return entity ? entity->template TryGet<Component>() : nullptr;
}

// The settings of a kind that are in use, or those that stand in for them in a scene without any.
template <class Component>
Component GetSettings(const world::World& world, Component fallback = {}) {
  const Component* settings = world::FindNewest<Component>(world);
  return settings ? *settings : fallback;
}

// Puts settings in use, on a new entity if the scene has none of their kind.
template <class Component, class Create>
void StoreSettings(world::World& world, const Component& settings, Create create_entity) {
  if (const auto entity = world::FindNewestEntity<Component>(world)) {
    entity->template Get<Component>() = settings;
    entity->MarkDirty();
  } else {
    create_entity(world, settings);
  }
}

}  // namespace mcp
