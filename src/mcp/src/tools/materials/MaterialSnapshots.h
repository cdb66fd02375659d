#pragma once

#include "world/Forward.h"

// The user can't undo what an agent does to a material, so the agent can. Snapshots last as long as the world and are
// never saved.
namespace mcp {

// Keeps the material and its textures as they are, unless an earlier state is kept already.
void SnapshotMaterial(world::World& world, world::ConstEntity material);

// Brings that state back and forgets it. False when there is none.
bool RestoreMaterial(world::World& world, world::Entity material);

}  // namespace mcp
