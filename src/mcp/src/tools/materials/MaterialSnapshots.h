#pragma once

#include "tools/Tool.h"

// The user can't undo what an agent does to a material, so the agent can. Snapshots last as long as the world and are
// never saved.
namespace mcp {

// Keeps the material and its textures as they are, under the answer that tells of them. Call it before each change.
void SnapshotMaterial(world::World& world, world::ConstEntity material, const json& answer);

// Brings back the state before the first change, and forgets that there was one. False when there wasn't.
bool RestoreMaterial(world::World& world, world::Entity material);

// Brings back the state that an answer told of, and keeps that of now under `current`. False when it is unknown.
bool RestoreMaterial(world::World& world, world::Entity material, const json& answer, const json& current);

}  // namespace mcp
