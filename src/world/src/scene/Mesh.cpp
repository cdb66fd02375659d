/*
 * Creates an entity that holds the given mesh through CreateEntityWith.
 */
#include "world/scene/Mesh.h"

#include "CreateEntityWith.h"

namespace world {

Entity CreateMeshEntity(World& world, const Mesh& mesh) { return CreateEntityWith(world, mesh); }

}  // namespace world
