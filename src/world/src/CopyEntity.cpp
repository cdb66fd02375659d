/*
 * Two steps of copying an entity between registries: looking up one that already has its UUID, and
 * giving a copy the UUID and name of its source.
 */
#include "world/CopyEntity.h"

#include <spdlog/spdlog.h>

#include "logging/Check.h"

namespace world::detail {

std::optional<Entity> FindCopy(World& destination, ConstEntity source) {
  CHECK(&source.GetRegistry() != &destination, "Copying an entity from the same registry is not allowed.");

  const auto uuid = source.Get<util::UUID>();
  const auto existing = destination.GetByUUID(uuid);
  if (existing) spdlog::warn("Entity {} already exists in the world, skipping copy.", uuid);
  return existing;
}

void CopyIdentity(World& destination, ConstEntity source, Entity copy) {
  copy.EmplaceOrReplace<util::UUID>(source.Get<util::UUID>());
  // The index reads the UUID from the copy, so the component must be replaced first.
  destination.AddToUuidIndex(copy);
  copy.EmplaceOrReplace<EntityName>(source.Get<EntityName>());
}

}  // namespace world::detail
