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

// The settings of a kind that are in use, or those that stand in for them in a scene without any.
template <class Component>
Component GetSettings(const world::World& world, Component fallback = {}) {
  const Component* settings = world::FindNewest<Component>(world);
  return settings ? *settings : fallback;
}

// Puts settings in use.
template <class Component>
void StoreSettings(world::World& world, const Component& settings) {
  const world::Entity entity = world::FindOrCreateSettings<Component>(world);
  entity.Get<Component>() = settings;
  entity.MarkDirty();
}

}  // namespace mcp
