/*
 * An entt registry that also finds entities by UUID. Creation and deletion keep the index in step
 * with the UUID components, and a move rebuilds it from them. Moving also rebinds the entity
 * handles that relationships store.
 */
#include "world/World.h"

#include <utility>

#include "world/scene/Relationship.h"

namespace world {

World::World(World&& other) noexcept : entt::registry(std::move(other)) {
  // The entities have left the other world, so its index must not find them any more.
  other.uuid_index_.clear();  // NOLINT(bugprone-use-after-move): only its base was moved
  AdoptHandles();
}

World& World::operator=(World&& other) noexcept {
  entt::registry::operator=(std::move(other));
  other.uuid_index_.clear();  // NOLINT(bugprone-use-after-move): only its base was moved
  AdoptHandles();
  return *this;
}

Entity World::CreateEntity(std::string name) { return CreateEntity(util::UUID(), std::move(name)); }

Entity World::CreateEntity(util::UUID uuid, std::string name) {
  const Entity entity = GetEntity(create());
  entity.Emplace<util::UUID>(uuid);
  entity.Emplace<EntityName>(std::move(name));
  entity.MarkDirty();
  // Comes after the UUID is emplaced, because the index reads it from the entity.
  AddToUuidIndex(entity);
  return entity;
}

void World::DeleteEntity(Entity entity) {
  if (!entity.IsValid()) return;

  Unlink(entity);
  // The UUID must be read before destroy() removes it; an entry left behind would lead to a dead
  // id.
  if (const auto* uuid = entity.TryGet<util::UUID>()) uuid_index_.erase(*uuid);
  destroy(entity.GetId());
}

void World::DeleteEntityByUUID(util::UUID uuid) {
  if (const auto entity = GetByUUID(uuid)) DeleteEntity(*entity);
}

bool World::HasEntity(ConstEntity entity) const {
  const auto* uuid = entity.IsValid() ? entity.TryGet<util::UUID>() : nullptr;
  // The lookup goes by UUID, so an entity of another world counts too when this one holds the same
  // UUID.
  return uuid && HasEntityUUID(*uuid);
}

bool World::HasEntityUUID(util::UUID uuid) const { return uuid_index_.contains(uuid); }

std::optional<Entity> World::GetByUUID(util::UUID uuid) {
  const auto found = uuid_index_.find(uuid);
  if (found == uuid_index_.end()) return std::nullopt;
  return GetEntity(found->second);
}

std::optional<ConstEntity> World::GetByUUID(util::UUID uuid) const {
  const auto found = uuid_index_.find(uuid);
  if (found == uuid_index_.end()) return std::nullopt;
  return GetEntity(found->second);
}

// For a UUID that is already indexed, the newer entity replaces the older one.
void World::AddToUuidIndex(Entity entity) { uuid_index_.insert_or_assign(entity.Get<util::UUID>(), entity.GetId()); }

void World::RebuildUuidIndex() noexcept {
  const auto uuids = view<util::UUID>();
  uuid_index_.clear();
  uuid_index_.reserve(uuids.size());
  for (const auto [id, uuid] : uuids.each()) uuid_index_.insert_or_assign(uuid, id);
}

// After a move, handles that are kept in components still name the registry that they came from.
void World::AdoptHandles() noexcept {
  const auto adopt = [this](std::optional<Entity>& handle) {
    // Ids survive the move, so the same id is looked up again, this time in this registry.
    if (handle) handle = GetEntity(handle->GetId());
  };
  for (auto [id, relationship] : view<Relationship>().each()) {
    adopt(relationship.parent);
    adopt(relationship.first_child);
    adopt(relationship.previous_sibling);
    adopt(relationship.next_sibling);
  }
  // After move construction the index is still empty, and after assignment it describes the
  // replaced entities.
  RebuildUuidIndex();
}

}  // namespace world
