/*
 * Creates nameless entities for records of the host's model: definitions, instances, groups,
 * layers and layer folders. One template stores a copy of the record under its own type.
 */
#include "world/SketchUpComponents.h"

#include "world/SketchUpLayers.h"
#include "world/World.h"

namespace world {

namespace {

template <class Record>
Entity CreateRecordEntity(World& world, const Record& record) {
  Entity entity = world.CreateEntity("");
  entity.Emplace<Record>(record);
  return entity;
}

}  // namespace

Entity CreateComponentDefinitionEntity(World& world, const SketchUpComponentDefinition& definition) {
  return CreateRecordEntity(world, definition);
}

Entity CreateComponentInstanceEntity(World& world, const SketchUpInstanceOrGroup& instance) {
  return CreateRecordEntity(world, instance);
}

// Groups and component instances share one record type, so the component's type doesn't tell them
// apart; that has to come from the record.
Entity CreateGroupEntity(World& world, const SketchUpInstanceOrGroup& group) {
  return CreateRecordEntity(world, group);
}

Entity CreateLayerEntity(World& world, const SketchUpLayer& layer) { return CreateRecordEntity(world, layer); }

Entity CreateLayerFolderEntity(World& world, const SketchUpLayerFolder& folder) {
  return CreateRecordEntity(world, folder);
}

}  // namespace world
