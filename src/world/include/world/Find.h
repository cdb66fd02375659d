#pragma once

#include <optional>
#include <utility>

#include "world/World.h"

// How systems get at what they need in a world.
namespace world {

// Takes a request out of the context, if one waits there. Whoever handles it may then post the next one.
template <class Request>
[[nodiscard]] std::optional<Request> TakeRequest(World& world) {
  Request* waiting = world.ctx().find<Request>();
  if (!waiting) return std::nullopt;
  std::optional<Request> request = std::move(*waiting);
  world.ctx().erase<Request>();
  return request;
}

// The entity with this UUID, if there is one and it has all of the components.
template <class... Components>
std::optional<Entity> FindWith(World& world, util::UUID id) {
  const std::optional<Entity> entity = world.GetByUUID(id);
  return entity && entity->Has<Components...>() ? entity : std::nullopt;
}

// Null when the entity is gone or has no such component.
template <class Component, class AnyWorld>
auto* FindComponent(AnyWorld& world, util::UUID id) {
  const auto entity = world.GetByUUID(id);
  return entity ? entity->template TryGet<Component>() : nullptr;
}

// A scene has one camera, one environment, one tone mapping and so on. Where there are several of a kind, as after an
// import, the newest is in use.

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

// The same; a scene without any gets new ones.
template <class Settings>
Entity FindOrCreateSettings(World& world, const Settings& defaults = {}) {
  if (const auto entity = FindNewestEntity<Settings>(world)) return *entity;
  const Entity entity = world.CreateEntity("");
  entity.template Emplace<Settings>(defaults);
  return entity;
}

}  // namespace world
