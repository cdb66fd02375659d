/*
 * Creates entities for SketchUp component definitions, instances and groups by handing their data
 * to CreateEntityWith; instances and groups share one data type.
 */
#include "world/sketchup/SketchUpComponents.h"

#include "CreateEntityWith.h"

namespace world {

Entity CreateComponentDefinitionEntity(World& world, const SketchUpComponentDefinition& definition) {
  return CreateEntityWith(world, definition);
}

Entity CreateComponentInstanceEntity(World& world, const SketchUpInstanceOrGroup& instance) {
  return CreateEntityWith(world, instance);
}

Entity CreateGroupEntity(World& world, const SketchUpInstanceOrGroup& group) { return CreateEntityWith(world, group); }

}  // namespace world
