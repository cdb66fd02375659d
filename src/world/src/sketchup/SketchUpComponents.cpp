#include "world/sketchup/SketchUpComponents.h"

#include "CreateEntityWith.h"
#include "world/sketchup/SketchUpLayers.h"

namespace world {

Entity CreateComponentDefinitionEntity(World& world, const SketchUpComponentDefinition& definition) {
  return CreateEntityWith(world, definition);
}

Entity CreateComponentInstanceEntity(World& world, const SketchUpInstanceOrGroup& instance) {
  return CreateEntityWith(world, instance);
}

Entity CreateGroupEntity(World& world, const SketchUpInstanceOrGroup& group) { return CreateEntityWith(world, group); }

Entity CreateLayerEntity(World& world, const SketchUpLayer& layer) { return CreateEntityWith(world, layer); }

Entity CreateLayerFolderEntity(World& world, const SketchUpLayerFolder& folder) {
  return CreateEntityWith(world, folder);
}

}  // namespace world
