#pragma once

#include <entt/entt.hpp>
#include <optional>
#include <string>
#include <unordered_map>

#include "util/UUID.h"
#include "world/Entity.h"

namespace world {

// The model of a running renderer. Everything in the scene is an entity with components; settings, results and requests
// are values in the context. Used on the thread that runs the frames; other threads get copies.
//
// The asker of something emplaces a request into the context, which keeps one that is already waiting; the system that
// serves it looks for it in its update and erases it.
class World : public entt::registry {
 public:
  World() = default;
  World(World&& other) noexcept;
  World& operator=(World&& other) noexcept;

  // The new entity has the UUID (a fresh one by default), the name and a dirty mark. An entity that already had the
  // UUID keeps it, but is no longer found by it.
  Entity CreateEntity(std::string name);
  Entity CreateEntity(util::UUID uuid, std::string name);

  // Takes the entity out of the hierarchy, so that its children lose their parent, and destroys it.
  void DeleteEntity(Entity entity);
  // Does nothing when there is none.
  void DeleteEntityByUUID(util::UUID uuid);

  bool HasEntity(ConstEntity entity) const;
  bool HasEntityUUID(util::UUID uuid) const;
  std::optional<Entity> GetByUUID(util::UUID uuid);
  std::optional<ConstEntity> GetByUUID(util::UUID uuid) const;

  // The handle of an entity that a view yielded.
  Entity GetEntity(entt::entity id) { return {*this, id}; }
  ConstEntity GetEntity(entt::entity id) const { return {*this, id}; }

  // Makes an entity that was put together by hand findable by its UUID.
  void AddToUuidIndex(Entity entity);
  void RebuildUuidIndex() noexcept;

  // Copies a component between registries, if the source has it.
  template <class Component>
  static void CopyComponent(const entt::registry& source, entt::registry& destination, entt::entity source_entity,
                            entt::entity destination_entity);

 private:
  void AdoptHandles() noexcept;

  std::unordered_map<util::UUID, entt::entity> uuid_index_;
};

template <class Component>
void World::CopyComponent(const entt::registry& source, entt::registry& destination, entt::entity source_entity,
                          entt::entity destination_entity) {
  if (!source.all_of<Component>(source_entity)) return;

  if constexpr (std::is_empty_v<Component>) {
    destination.emplace_or_replace<Component>(destination_entity);
  } else {
    destination.emplace_or_replace<Component>(destination_entity, source.get<Component>(source_entity));
  }
}

}  // namespace world
