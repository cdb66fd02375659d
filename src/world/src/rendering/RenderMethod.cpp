/*
 * Creates the entity that carries the render method through CreateEntityWith.
 */
#include "world/rendering/RenderMethod.h"

#include "CreateEntityWith.h"

namespace world {

Entity CreateRenderMethodEntity(World& world, const RenderMethodData& render_method) {
  return CreateEntityWith(world, render_method);
}

}  // namespace world
