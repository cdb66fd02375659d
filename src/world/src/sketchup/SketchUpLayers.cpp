/*
 * Creates an entity for a SketchUp layer or layer folder by handing its data to CreateEntityWith.
 */
#include "world/sketchup/SketchUpLayers.h"

#include "CreateEntityWith.h"

namespace world {

Entity CreateLayerEntity(World& world, const SketchUpLayer& layer) { return CreateEntityWith(world, layer); }

Entity CreateLayerFolderEntity(World& world, const SketchUpLayerFolder& folder) {
  return CreateEntityWith(world, folder);
}

}  // namespace world
