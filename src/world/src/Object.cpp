/*
 * Creates a nameless entity that carries a copy of the object.
 */
#include "world/Object.h"

#include "world/World.h"

namespace world {

Entity CreateObjectEntity(World& world, const Object& object) {
  Entity entity = world.CreateEntity("");
  entity.Emplace<Object>(object);
  return entity;
}

}  // namespace world
