#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "geometry/ChildRecords.h"
#include "geometry/InstanceLights.h"
#include "geometry/ModelTables.h"
#include "geometry/ObjectTreeBuilder.h"
#include "world/sketchup/Skatter.h"

namespace su {

// Mirrors the host's geometry. A definition is an entity with one mesh that all its instances share; an instance at the
// top of the model is an entity with a tree of objects; a nested one is only a record in its definition.
//
// One gesture in the host can be thousands of messages. So the edits only change records and note what is out of date;
// meshes and trees follow in `Rebuild`.
class SketchUpGeometryManager {
 public:
  explicit SketchUpGeometryManager(world::World& world);

  void AddComponentDefinition(const world::SketchUpComponentDefinition& definition);
  void UpdateComponentDefinitionProperties(DefinitionId id, const std::string& name, const std::string& description);
  void AddComponentInstance(const world::SketchUpInstanceOrGroup& instance);
  void UpdateComponentInstance(const world::SketchUpInstanceOrGroup& instance);
  void AddFaces(DefinitionId definition_id, const std::vector<world::SketchUpFace>& faces);
  void UpdateFaces(DefinitionId definition_id, const std::vector<world::SketchUpFace>& faces);
  // Deletes the face, instance, group or definition with that id. The host draws them all from one range.
  void DeleteEntity(DefinitionId parent_id, int id);
  // Replaces the composition's copies of one definition.
  void UpdateSkatterComposition(const std::string& composition, DefinitionId definition_id,
                                const std::vector<world::SkatterInstance>& copies);

  void OnLayerVisibilityChanged(const std::unordered_map<world::SketchUpLayerId, bool>& visible_layers);
  // The id came into the map of materials or left it, or its picture has another size.
  void OnMaterialChanged(world::SketchUpMaterialId id) { changed_materials_.insert(id); }

  // Brings meshes, objects and lights in line with the edits so far.
  void Rebuild();
  // Of lights as they were last rebuilt.
  void SelectLights(const std::vector<world::SketchUpComponentInstanceId>& ids);
  void Clear();

  const ModelTables& GetTables() const { return tables_; }
  InstanceLights& GetLights() { return lights_; }

 private:
  struct FaceStore {
    util::UUID mesh_id;
    world::SketchUpMesh& faces;
  };

  std::optional<FaceStore> FindFaces(DefinitionId definition_id);
  void StoreFaces(DefinitionId definition_id, const std::vector<world::SketchUpFace>& faces);
  ChildRecords* EditChildren(DefinitionId definition_id);
  ChildRecords* EditParentOf(const world::SketchUpInstanceOrGroup& instance);
  std::optional<world::Entity> CreateInstanceEntity(const world::SketchUpInstanceOrGroup& instance);
  void UpdateTopLevelInstance(world::Entity entity, const world::SketchUpInstanceOrGroup& instance);
  void WarnOfUnknownDefinition(const world::SketchUpInstanceOrGroup& instance) const;

  bool TryDeleteFace(DefinitionId parent_id, world::SketchUpFaceId id);
  bool TryDeleteInstance(DefinitionId parent_id, world::SketchUpInstanceOrGroupId id);
  void DeleteInstanceEntity(world::Entity instance);
  void DeleteComponentDefinition(DefinitionId id);

  void FindUsersOfChangedLayersAndMaterials();
  void RebuildMesh(DefinitionId definition_id);
  void RebuildTrees();

  world::World& world_;
  ModelTables tables_;
  InstanceLights lights_;
  ObjectTreeBuilder trees_;
  std::unordered_map<world::SketchUpInstanceOrGroupId, world::Entity> top_level_instances_;  // without Skatter's copies
  std::unordered_set<world::SketchUpInstanceOrGroupId> left_out_instances_;  // those for which there was no room
  bool has_reported_size_ = false;

  // Since the last `Rebuild`.
  std::size_t new_instances_ = 0;  // their trees aren't there yet
  bool has_left_out_instances_ = false;
  std::unordered_map<DefinitionId, ChildRecords> edited_children_;
  std::unordered_map<world::SketchUpLayerId, bool> changed_layers_;
  std::unordered_set<world::SketchUpMaterialId> changed_materials_;
  DefinitionIds changed_meshes_;
  DefinitionIds changed_definitions_;  // they came or went, or their children changed
};

}  // namespace su
