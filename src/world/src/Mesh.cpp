/*
 * Creates a nameless entity that carries a copy of the mesh.
 */
#include "world/Mesh.h"

#include "world/World.h"

namespace world {

Entity CreateMeshEntity(World& world, const Mesh& mesh) {
  Entity entity = world.CreateEntity("");
  entity.Emplace<Mesh>(mesh);
  return entity;
}

}  // namespace world
