#pragma once

#include <optional>
#include <string>
#include <variant>

#include "world/EntityName.h"
#include "world/World.h"
#include "world/materials/Texture.h"

// Shortcuts to what an import has put into a world.

// The component of the entity that was made last.
template <class Component>
const Component& GetNewest(const world::World& world) {
  return world.get<Component>(*world.view<Component>().begin());
}

template <class Component>
int Count(const world::World& world) {
  int count = 0;
  for ([[maybe_unused]] const auto id : world.view<Component>()) ++count;
  return count;
}

template <class Component>
const Component* FindNamed(const world::World& world, const std::string& name) {
  for (const auto id : world.view<Component>()) {
    if (world.get<world::EntityName>(id).name == name) return &world.get<Component>(id);
  }
  return nullptr;
}

// The texture behind an id, if it is of the kind.
template <class Kind>
const Kind* FindTexture(const world::World& world, util::UUID id) {
  const auto entity = world.GetByUUID(id);
  return entity ? std::get_if<Kind>(&entity->template Get<world::Texture>().data) : nullptr;
}

inline std::optional<float> GetConstant(const world::World& world, util::UUID id) {
  const auto* constant = FindTexture<world::FloatConstantTexture>(world, id);
  return constant ? std::optional(constant->value) : std::nullopt;
}
