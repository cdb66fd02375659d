/*
 * Takes the Dirty component off all entities at each update.
 */
#include "world/Dirty.h"

#include "world/World.h"

namespace world {

void ClearDirtyFlagsSystem::OnUpdate(World& world) { world.clear<Dirty>(); }

}  // namespace world
