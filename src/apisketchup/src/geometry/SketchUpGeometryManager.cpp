/*
 * Takes the host's edits in two steps. The edit methods write records and faces at once, but for
 * everything derived from them they just note ids in the changed sets or tag an instance entity
 * with `OutdatedTree`. `Rebuild` then drains these notes in a fixed order: child lists, users of
 * changed layers and materials, meshes, and last trees and lights. A changed definition reaches
 * the trees by its id: its containers are looked up, and instances that place one of them are
 * tagged. Creation of instances is bounded by the room in the world, and what is left out is
 * remembered and reported.
 */
#include "geometry/SketchUpGeometryManager.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <atomic>
#include <utility>

#include "apisketchup/Messages.h"
#include "geometry/ReplaceMesh.h"
#include "world/World.h"
#include "world/app/Notifications.h"
#include "world/scene/LightSelection.h"
#include "world/scene/Object.h"
#include "world/sketchup/SketchUpModel.h"

namespace su {
namespace {

using Definition = world::SketchUpComponentDefinition;
using Instance = world::SketchUpInstanceOrGroup;

// Tag of an instance entity whose tree is out of date.
struct OutdatedTree {};

// The host has no ids for Skatter's copies.
std::atomic<int> next_skatter_id = 1'000'000;

// The definitions, and all that contain one of them at any depth.
DefinitionIds WithContainers(DefinitionIds ids, const ModelTables& tables) {
  // Turns the tables round, from child to containers, and then walks upwards. With definition 5
  // inside 7 and 7 inside 9, the ids {5} grow to {5, 7, 9}. A deleted definition still finds its
  // containers, because their records keep its id.
  if (ids.empty()) return ids;
  std::unordered_map<DefinitionId, DefinitionIds> containers;
  for (const auto& [id, entity] : tables.definitions) {
    for (const Instance& child : entity.Get<Definition>().instances) containers[child.definition_id].insert(id);
  }
  // The worklist is a copy of the ids, since the set grows during the walk. An id is queued again
  // only if its insertion was new, so a definition met on two paths is expanded once and even a
  // cycle comes to an end.
  for (std::vector<DefinitionId> waiting(ids.begin(), ids.end()); !waiting.empty();) {
    const DefinitionId inner = waiting.back();
    waiting.pop_back();
    for (const DefinitionId outer : containers[inner]) {
      if (ids.insert(outer).second) waiting.push_back(outer);
    }
  }
  return ids;
}

}  // namespace

// `trees_` keeps references to `tables_` and `lights_`, so it has to be declared, and thereby
// constructed, after both.
SketchUpGeometryManager::SketchUpGeometryManager(world::World& world)
    : world_(world),
      tables_{world.ctx().emplace<world::SketchUpMaterialMap>()},
      lights_(world),
      trees_(world, tables_, lights_) {}

// Definitions

void SketchUpGeometryManager::AddComponentDefinition(const Definition& definition) {
  // Noted for known and new definitions alike: instances may have been waiting for this id, and
  // their trees can be filled now.
  changed_definitions_.insert(definition.id);
  if (const auto known = tables_.FindDefinition(definition.id)) {
    // A pending editor was opened on the child list that the next line overwrites, so it must not
    // reach `CloseGaps`. The next edit of a child opens another on the new list. Mesh and faces
    // live in another component and stay.
    edited_children_.erase(definition.id);
    known->Get<Definition>() = definition;
    return;
  }

  const world::Entity entity = world::CreateComponentDefinitionEntity(world_, definition);
  // The two entities are linked both ways: the mesh carries the definition's id, the definition
  // the mesh's UUID. The mesh starts empty, and faces gather in `SketchUpMeshRef` until
  // `RebuildMesh` turns them into triangles.
  const world::Entity mesh = world::CreateMeshEntity(world_, {});
  mesh.Emplace<DefinitionId>(definition.id);
  const auto mesh_id = mesh.Get<util::UUID>();
  entity.Emplace<world::SketchUpMeshRef>().mesh_id = mesh_id;
  tables_.definitions.emplace(definition.id, entity);
  spdlog::debug("Added component definition: id={} name={} component_definition_entity_id={} mesh_entity_id={}",
                definition.id, definition.name, entity.Get<util::UUID>(), mesh_id);
}

// The definition isn't noted as changed here, because a new name or description alters no child
// and no mesh. Marking the entity is enough.
void SketchUpGeometryManager::UpdateComponentDefinitionProperties(DefinitionId id, const std::string& name,
                                                                  const std::string& description) {
  const auto entity = tables_.FindDefinition(id);
  if (!entity) return spdlog::warn("Could not update properties for definition_id {}", id);
  entity->Get<Definition>().name = name;
  entity->Get<Definition>().description = description;
  entity->MarkDirty();
}

// Its instances stay, and show nothing until it is back.
void SketchUpGeometryManager::DeleteComponentDefinition(DefinitionId id) {
  // The id must be in the table, as an empty node has no mapped value. `DeleteEntity` checks for
  // it first, and `Clear` takes its ids from the table.
  const world::Entity entity = tables_.definitions.extract(id).mapped();
  const util::UUID mesh_id = entity.Get<world::SketchUpMeshRef>().mesh_id;
  spdlog::debug("Remove component definition: id={} uuid={} mesh_id={}.", id, entity.Get<util::UUID>(), mesh_id);
  world_.DeleteEntityByUUID(mesh_id);
  world_.ctx().emplace<world::MeshDeleted>();
  world_.DeleteEntity(entity);
  // A pending editor refers to the entity just deleted, so `Rebuild` must not find it.
  edited_children_.erase(id);
  // The id is noted although its entity is gone: `RebuildTrees` compares it with the ids in the
  // instances' records, which outlive the definition, and so empties their trees.
  changed_definitions_.insert(id);
}

// Instances and groups

void SketchUpGeometryManager::AddComponentInstance(const Instance& instance) {
  WarnOfUnknownDefinition(instance);
  // An instance with a parent definition becomes a record there, and gets no entity of its own
  // here. Without one it belongs to the top of the model, where a second add of the same id counts
  // as an update.
  if (const auto parent_id = instance.parent_definition_id) {
    ChildRecords* siblings = EditParentOf(instance);
    if (!siblings) return;
    siblings->Add(instance);
    changed_definitions_.insert(*parent_id);
    spdlog::debug("Added nested component instance {} to component definition {}.", instance.id.Value(), *parent_id);
  } else if (const auto known = top_level_instances_.find(instance.id); known != top_level_instances_.end()) {
    UpdateTopLevelInstance(known->second, instance);
  } else if (const auto entity = CreateInstanceEntity(instance)) {
    top_level_instances_.emplace(instance.id, *entity);
    spdlog::debug("Added top-level component instance: id={} name={} definition_id={} entity_id={} group?={}",
                  instance.id.Value(), instance.name, instance.definition_id, entity->Get<util::UUID>(),
                  instance.id.IsGroup());
  } else {
    // The id is kept so that a later update can try again, and a delete still recognises the
    // instance.
    left_out_instances_.insert(instance.id);
  }
}

void SketchUpGeometryManager::UpdateComponentInstance(const Instance& instance) {
  WarnOfUnknownDefinition(instance);
  if (instance.parent_definition_id) {
    ChildRecords* siblings = EditParentOf(instance);
    // The parent is noted only if `Replace` returns true; otherwise no tree is touched.
    if (siblings && siblings->Replace(instance)) changed_definitions_.insert(*instance.parent_definition_id);
  } else if (const auto known = top_level_instances_.find(instance.id); known != top_level_instances_.end()) {
    UpdateTopLevelInstance(known->second, instance);
  } else if (left_out_instances_.erase(instance.id) > 0) {
    AddComponentInstance(instance);
  } else {
    spdlog::warn("Can't update the unknown top-level instance {}.", instance.id.Value());
  }
}

void SketchUpGeometryManager::UpdateTopLevelInstance(world::Entity entity, const Instance& instance) {
  // The record is overwritten in place, so the entity and its UUID stay the same. Several updates
  // before a `Rebuild` leave one tag and cost one update of the tree.
  entity.Get<Instance>() = instance;
  entity.GetOrEmplace<OutdatedTree>();
  spdlog::debug("Update top-level instance: id={} name={} definition_id={} entity_id={} visible={} material_id={}",
                instance.id.Value(), instance.name, instance.definition_id, entity.Get<util::UUID>(), instance.visible,
                instance.material_id ? fmt::to_string(*instance.material_id) : "none");
  entity.MarkDirty();
}

// Such an instance is kept: undo may bring it back before its definition.
void SketchUpGeometryManager::WarnOfUnknownDefinition(const Instance& instance) const {
  if (tables_.definitions.contains(instance.definition_id)) return;
  spdlog::warn("Instance {} places the unknown component definition {}.", instance.id.Value(), instance.definition_id);
}

// Nothing when the world has no room for it and its tree.
std::optional<world::Entity> SketchUpGeometryManager::CreateInstanceEntity(const Instance& instance) {
  // Instances made since the last `Rebuild` have no trees yet, so the world looks emptier than it
  // will be. Each of them raises the need by one: after 10, the next asks for 12. Without this, a
  // long run of adds would pass the check and leave no room for the trees.
  const std::size_t needed = 2 + new_instances_;
  if (!(IsLightInstance(instance) ? HasRoomForLights(world_, needed) : HasRoomForObjects(world_, needed))) {
    // `RebuildTrees` reads this flag to tell the user that something is missing.
    has_left_out_instances_ = true;
    return std::nullopt;
  }
  ++new_instances_;
  const world::Entity entity = instance.id.IsGroup() ? world::CreateGroupEntity(world_, instance)
                                                     : world::CreateComponentInstanceEntity(world_, instance);
  entity.Emplace<OutdatedTree>();
  return entity;
}

void SketchUpGeometryManager::DeleteInstanceEntity(world::Entity instance) {
  // The tree goes first, because it is found by way of the instance entity.
  trees_.Delete(instance);
  world_.DeleteEntity(instance);
}

ChildRecords* SketchUpGeometryManager::EditChildren(DefinitionId definition_id) {
  const auto definition = tables_.FindDefinition(definition_id);
  // The first edit of a definition opens its editor, and later ones up to `Rebuild` share it. The
  // pointer is for immediate use: adding or deleting the definition, or `Rebuild`, destroys the
  // editor. Null means that the definition is unknown.
  return definition ? &edited_children_.try_emplace(definition_id, *definition).first->second : nullptr;
}

// The instance must have a parent definition, as the optional is read without a check.
ChildRecords* SketchUpGeometryManager::EditParentOf(const Instance& instance) {
  ChildRecords* siblings = EditChildren(*instance.parent_definition_id);
  if (!siblings) {
    spdlog::warn("Ignoring instance {} inside the unknown component definition {}.", instance.id.Value(),
                 *instance.parent_definition_id);
  }
  return siblings;
}

// The result tells `DeleteEntity` whether the id was an instance under this parent; on false it
// goes on to try the definitions.
bool SketchUpGeometryManager::TryDeleteInstance(DefinitionId parent_id, world::SketchUpInstanceOrGroupId id) {
  if (parent_id == kModelDefinitionId) {
    const auto known = top_level_instances_.extract(id);
    // An instance that was left out has no entity to delete, but forgetting its id counts as a
    // deletion too.
    if (!known) return left_out_instances_.erase(id) > 0;
    DeleteInstanceEntity(known.mapped());
    spdlog::debug("Deleted top-level SketchUp component instance with id {}.", id.Value());
    return true;
  }

  ChildRecords* siblings = EditChildren(parent_id);
  if (!siblings || !siblings->Erase(id)) return false;
  changed_definitions_.insert(parent_id);
  spdlog::debug("Delete nested SketchUp instance with id {} from component definition {}.", id.Value(), parent_id);
  return true;
}

void SketchUpGeometryManager::UpdateSkatterComposition(const std::string& composition, DefinitionId definition_id,
                                                       const std::vector<world::SkatterInstance>& copies) {
  spdlog::info("Updating Skatter_composition='{}' definition_id={} with {} instances.", composition, definition_id,
               copies.size());
  std::size_t deleted = 0;
  for (const auto& [id, of, instance] : world_.view<world::SkatterCompositionId, Instance>().each()) {
    // Both must match, since a composition can scatter several definitions. A call for definition
    // 5 leaves the copies of definition 7 under the same name alone.
    if (of.name != composition || instance.definition_id != definition_id) continue;
    DeleteInstanceEntity(world_.GetEntity(id));
    ++deleted;
  }
  if (deleted > 0) spdlog::debug("Deleted {} old Skatter instances for composition '{}'", deleted, composition);

  // This check follows the deletion, so for an unknown definition the old copies are gone and no
  // new ones come.
  if (!tables_.definitions.contains(definition_id)) {
    return spdlog::error("Component definition {} not found for Skatter composition '{}'", definition_id, composition);
  }
  Instance instance;
  instance.definition_id = definition_id;
  instance.name = fmt::format("Skatter_{}", composition);
  for (const world::SkatterInstance& copy : copies) {
    // The counter is shared by the whole process and isn't reset by `Clear`, so copies made after
    // it get new ids.
    instance.id = {world::SketchUpComponentInstanceId(next_skatter_id++)};
    instance.transform = copy.transform;
    instance.material_id = copy.material_id;
    // The copies don't enter `top_level_instances_`, so `DeleteEntity` doesn't find them by id.
    // They go when their composition is updated or the manager is cleared.
    const auto entity = CreateInstanceEntity(instance);
    // When one copy finds no room, the remaining ones aren't tried.
    if (!entity) break;
    entity->Emplace<world::SkatterCompositionId>(composition);
    spdlog::debug("Created Skatter instance {} for composition '{}'", instance.id.Value(), composition);
  }
  if (!copies.empty())
    spdlog::info("Created {} new Skatter instances for composition '{}'", copies.size(), composition);
}

// Faces

void SketchUpGeometryManager::AddFaces(DefinitionId definition_id, const std::vector<world::SketchUpFace>& faces) {
  if (definition_id == kModelDefinitionId) {
    spdlog::debug("Add {} faces to model.", faces.size());
  } else {
    spdlog::debug("Add {} faces for component_definition_id={}.", faces.size(), definition_id);
  }
  StoreFaces(definition_id, faces);
}

// Differs from `AddFaces` only in what it logs; both hand the faces to `StoreFaces`.
void SketchUpGeometryManager::UpdateFaces(DefinitionId definition_id, const std::vector<world::SketchUpFace>& faces) {
  if (definition_id == kModelDefinitionId) {
    spdlog::debug("Update faces in the model, faces_count={}.", faces.size());
  } else {
    spdlog::debug("Update faces for component definition {}, faces_count={}.", definition_id, faces.size());
  }
  StoreFaces(definition_id, faces);
}

void SketchUpGeometryManager::StoreFaces(DefinitionId definition_id, const std::vector<world::SketchUpFace>& faces) {
  const auto store = FindFaces(definition_id);
  if (!store && definition_id == kModelDefinitionId) return spdlog::warn("Ignoring faces: no model is loaded yet.");
  if (!store) return spdlog::warn("Ignoring faces of the unknown component definition {}.", definition_id);

  for (world::SketchUpFace face : faces) {
    // Stored faces must have a mesh: the search for changed materials reads its material id
    // without asking.
    if (!face.mesh) continue;
    // The host tells the tag's own switch, without its folders.
    face.layer_visible = !tables_.hidden_layers.contains(face.layer_id);
    store->faces.ModifyFace(std::move(face));
  }
  // The aggregate mesh is built from all faces of the definition, so it waits for `Rebuild`.
  // However many messages bring faces, the set holds the id once.
  changed_meshes_.insert(definition_id);
}

bool SketchUpGeometryManager::TryDeleteFace(DefinitionId parent_id, world::SketchUpFaceId id) {
  const auto store = FindFaces(parent_id);
  if (!store || !store->faces.GetFaces().contains(id)) return false;
  if (parent_id == kModelDefinitionId) {
    spdlog::debug("Delete face with id {} from model.", id);
  } else {
    spdlog::debug("Delete face with id {} from component definition {}.", id, parent_id);
  }
  store->faces.DeleteFace(id);
  changed_meshes_.insert(parent_id);
  return true;
}

// The model's own faces lie in a context object, those of a definition in its entity, and the
// callers needn't care which. The result refers into that storage, so use it before entities or
// components come or go. Nothing is returned before a model is loaded or for an unknown
// definition.
std::optional<SketchUpGeometryManager::FaceStore> SketchUpGeometryManager::FindFaces(DefinitionId definition_id) {
  if (definition_id == kModelDefinitionId) {
    if (auto* model = world_.ctx().find<world::SketchUpModel>()) return FaceStore{model->mesh_id, model->mesh};
  } else if (const auto definition = tables_.FindDefinition(definition_id)) {
    auto& mesh_ref = definition->Get<world::SketchUpMeshRef>();
    return FaceStore{mesh_ref.mesh_id, mesh_ref.mesh};
  }
  return std::nullopt;
}

// Anything

void SketchUpGeometryManager::DeleteEntity(DefinitionId parent_id, int id) {
  // The first hit ends the search. For id 42 under parent 7, the faces of 7 are tried, then its
  // children, and then definition 42 in the table, for which the parent doesn't matter.
  if (TryDeleteFace(parent_id, world::SketchUpFaceId(id))) return;
  if (TryDeleteInstance(parent_id, {world::SketchUpComponentInstanceId(id)})) return;
  // The host also reports edges and much else that was never mirrored.
  if (tables_.definitions.contains(DefinitionId(id))) DeleteComponentDefinition(DefinitionId(id));
}

void SketchUpGeometryManager::OnLayerVisibilityChanged(
    const std::unordered_map<world::SketchUpLayerId, bool>& visible_layers) {
  for (const auto& [id, visible] : visible_layers) {
    // A layer that isn't in the set counts as visible, and `erase` and `insert` tell whether its
    // state really changed. Layer 3, not in the set, is noted when it gets hidden, but not when it
    // is reported visible once more.
    const bool has_changed = visible ? tables_.hidden_layers.erase(id) > 0 : tables_.hidden_layers.insert(id).second;
    if (has_changed) changed_layers_[id] = visible;
  }
}

void SketchUpGeometryManager::SelectLights(const std::vector<world::SketchUpComponentInstanceId>& ids) {
  std::unordered_map<world::SketchUpComponentInstanceId, util::UUID> light_map;
  for (const auto entity : world_.view<world::Light, world::SketchUpComponentInstanceId>()) {
    // Should several lights carry the same instance id, `emplace` keeps the first that the view
    // yields.
    light_map.emplace(world_.get<world::SketchUpComponentInstanceId>(entity), world_.get<util::UUID>(entity));
  }

  std::vector<util::UUID> selection;
  for (const auto id : ids) {
    if (const auto found = light_map.find(id); found != light_map.end()) {
      selection.push_back(found->second);
    } else {
      spdlog::warn("Could not find light for SketchUp instance id {}", id);
    }
  }
  // The selection is replaced, in the order of the given ids. Unknown ids are skipped, so it may
  // be shorter than the list, or empty.
  world::SetLightSelection(world_, std::move(selection));
}

void SketchUpGeometryManager::Clear() {
  // Goes through the view and not `top_level_instances_`, so that Skatter's copies are deleted as
  // well.
  for (const auto id : world_.view<Instance>()) DeleteInstanceEntity(world_.GetEntity(id));
  top_level_instances_.clear();
  left_out_instances_.clear();
  while (!tables_.definitions.empty()) DeleteComponentDefinition(tables_.definitions.begin()->first);
  tables_.hidden_layers.clear();
  lights_.Clear();
  // After this, a model that is too large is reported anew.
  has_reported_size_ = has_left_out_instances_ = false;
  new_instances_ = 0;

  if (auto* model = world_.ctx().find<world::SketchUpModel>()) {
    world_.DeleteEntityByUUID(model->mesh_id);
    world_.DeleteEntityByUUID(model->object_id);
    world_.ctx().emplace<world::MeshDeleted>();
    world_.ctx().emplace<world::ObjectDeleted>();
    // The model's record stays in the context, so its faces have to be emptied here.
    model->mesh = {};
  }
}

// Rebuilding

void SketchUpGeometryManager::Rebuild() {
  // Comes first, because the later steps read the children of definitions and need finished lists.
  // The map is emptied before the loop, and each editor is used up by it.
  for (auto& [id, children] : std::exchange(edited_children_, {})) std::move(children).CloseGaps();
  // Adds to the changed meshes and definitions, so it must run before these are drained; otherwise
  // its finds would wait for the next `Rebuild`.
  FindUsersOfChangedLayersAndMaterials();
  for (const DefinitionId id : std::exchange(changed_meshes_, {})) RebuildMesh(id);
  RebuildTrees();
}

void SketchUpGeometryManager::FindUsersOfChangedLayersAndMaterials() {
  if (changed_layers_.empty() && changed_materials_.empty()) return;
  const auto layers = std::exchange(changed_layers_, {});
  const auto materials = std::exchange(changed_materials_, {});

  const auto is_changed = [&](std::optional<world::SketchUpMaterialId> id) { return id && materials.contains(*id); };
  const auto is_user = [&](const Instance& instance) {
    return is_changed(instance.material_id) || (instance.layer_id && layers.contains(*instance.layer_id));
  };
  const auto check_faces = [&](DefinitionId id) {
    const auto store = FindFaces(id);
    if (!store) return;
    const auto is_painted = [&](const auto& entry) { return is_changed(entry.second.mesh->material_id); };
    // The call on the store stands first so that it runs for each store and can pass the new
    // visibility on to the faces. Behind a painted face, `||` would skip it.
    if (store->faces.OnLayerVisibilityChanged(layers) || std::ranges::any_of(store->faces.GetFaces(), is_painted)) {
      changed_meshes_.insert(id);
    }
  };

  check_faces(kModelDefinitionId);
  for (const auto& [id, definition] : tables_.definitions) {
    check_faces(id);
    // A nested user has no entity to tag. Its definition is noted instead, and `RebuildTrees`
    // finds the instances that contain it.
    if (std::ranges::any_of(definition.Get<Definition>().instances, is_user)) changed_definitions_.insert(id);
  }
  for (const auto& [id, instance] : world_.view<Instance>().each()) {
    if (is_user(instance)) world_.GetEntity(id).GetOrEmplace<OutdatedTree>();
  }
}

void SketchUpGeometryManager::RebuildMesh(DefinitionId definition_id) {
  const auto store = FindFaces(definition_id);
  // A definition can be deleted after its faces changed, and then its id is still in the set.
  if (!store) return;
  const auto mesh = world_.GetByUUID(store->mesh_id);
  if (!mesh) return spdlog::error("Could not find mesh with id {}.", store->mesh_id);
  ReplaceMesh(*mesh, store->faces.BuildAggregateMesh(tables_.materials));
}

void SketchUpGeometryManager::RebuildTrees() {
  // Deleted definitions are in this set too, which is why the lookup below may find nothing.
  const DefinitionIds changed = WithContainers(std::exchange(changed_definitions_, {}), tables_);
  if (!changed.empty()) {
    // For what else is made from a definition: the prototypes of scatters.
    for (const DefinitionId id : changed) {
      if (const auto definition = tables_.FindDefinition(id)) definition->MarkDirty();
    }
    for (const auto& [id, instance] : world_.view<Instance>().each()) {
      if (changed.contains(instance.definition_id)) world_.GetEntity(id).GetOrEmplace<OutdatedTree>();
    }
  }

  // Oldest first, so that lights are listed in the order in which they were placed.
  std::vector<world::Entity> outdated;
  // The entities are gathered first, as updating trees creates and deletes entities. A view of a
  // single type starts with the tag set last, hence the reversal.
  for (const auto id : world_.view<OutdatedTree>()) outdated.push_back(world_.GetEntity(id));
  std::ranges::reverse(outdated);
  // A tree that stays incomplete isn't tagged again, so it is next tried when an edit touches it.
  world_.clear<OutdatedTree>();

  // From here on the trees take up their room themselves, and nothing more needs to be kept for
  // them.
  new_instances_ = 0;
  bool is_whole = !std::exchange(has_left_out_instances_, false);
  for (const world::Entity instance : outdated) {
    const auto definition = tables_.FindDefinition(instance.Get<Instance>().definition_id);
    // Without a definition the reference gets UUID 0. When the definition arrives, its id tags the
    // instance again and this line sets the real one.
    instance.EmplaceOrReplace<world::SketchUpComponentDefinitionEntityRef>(definition ? definition->Get<util::UUID>()
                                                                                      : util::UUID(0));
    // `&=` evaluates its right side even when the left is already false, so one incomplete tree
    // doesn't stop the others from being updated.
    is_whole &= trees_.Update(instance, changed);
  }
  lights_.SettleNewLights();
  // The flag is exchanged only when something is missing, so the user gets one notification until
  // `Clear`.
  if (!is_whole && !std::exchange(has_reported_size_, true)) {
    constexpr const char* kTooLarge =
        "The model has more groups and components than the render can hold. Some are left out.";
    spdlog::error(kTooLarge);
    world::DisplayErrorNotification(world_, kTooLarge);
  }
}

}  // namespace su
