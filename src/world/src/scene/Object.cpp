/*
 * Creates an entity that holds the given object through CreateEntityWith.
 */
#include "world/scene/Object.h"

#include "CreateEntityWith.h"

namespace world {

Entity CreateObjectEntity(World& world, const Object& object) { return CreateEntityWith(world, object); }

}  // namespace world
