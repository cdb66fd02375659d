/*
 * Turns the host's changes to definitions, instances, groups and faces into messages that keep the
 * renderer's copy of the model in step. The handlers read the changed Ruby object, convert
 * geometry and placements with the current edit_transform, and name the definition that owns a
 * face, with kModelDefinitionId for the model itself. Removals carry only ids, the parent's and
 * the entity's own. An edge has no message of its own: its change is sent as an update of the
 * faces that meet at it.
 */
#include <spdlog/spdlog.h>

#include "ManagerState.h"
#include "readers/Components.h"
#include "readers/Entities.h"
#include "readers/Faces.h"
#include "ruby/RubyValues.h"

namespace api {
namespace {

// This tool reshapes the faces around the one that it moves, and the host reports only that one.
constexpr int kPushPullToolId = 21041;

// Reads the definition out of the Ruby object and logs the outcome. An empty result has been
// reported as an error already, so callers just return.
std::optional<SUComponentDefinitionRef> TakeDefinition(const char* observer, RUBY_VALUE object) {
  const auto definition = FromRuby(object, SUComponentDefinitionFromEntity);
  if (definition) {
    spdlog::debug("{}() entity-id={} name={}", observer, GetId(*definition), GetComponentDefinitionName(*definition));
  } else {
    spdlog::error("{}() invalid-entity", observer);
  }
  return definition;
}

// An entity with no parent definition lies directly in the model, and gets the id that is reserved
// for it.
world::SketchUpComponentDefinitionId GetOwnerId(SUEntityRef entity) {
  return GetParentDefinitionId(entity).value_or(su::kModelDefinitionId);
}

}  // namespace

void SuModelManager::OnComponentDefinitionAdded(unsigned long object) {
  const auto definition = TakeDefinition("OnComponentDefinitionAdded", object);
  // The conversions below go through the instances, groups and faces of the definition, so they
  // are skipped when no system could receive the result.
  if (!definition || state_->system.expired()) return;

  // The definition is sent before its faces, because the faces name it as their owner by id.
  state_->Send(su::AddComponentDefinitionMessage{ConvertDefinition(*definition, state_->edit_transform)});
  const auto faces = GetFaces(Get(SUComponentDefinitionGetEntities, *definition));
  state_->Send(su::AddFacesMessage{GetId(*definition), ConvertFaces(faces, state_->edit_transform)});
}

void SuModelManager::OnComponentDefinitionPropertiesChanged(unsigned long object) {
  const auto definition = TakeDefinition("OnComponentDefinitionPropertiesChanged", object);
  if (!definition) return;
  // Only the texts are read and sent, so a rename doesn't cost another pass over the instances and
  // faces.
  state_->Send(su::UpdateComponentDefinitionPropertiesMessage{
      GetId(*definition), GetComponentDefinitionName(*definition), GetComponentDefinitionDescription(*definition)});
}

void SuModelManager::OnComponentDefinitionRemoved(int id) {
  spdlog::debug("OnComponentDefinitionRemoved() entity-id={}", id);
  // A definition is removed with the same message as other entities, with the model given as its
  // parent.
  state_->Send(su::RemoveEntityMessage{su::kModelDefinitionId.Value(), id});
}

void SuModelManager::EntitiesOnElementAdded(unsigned long object) {
  const auto entity = FromRuby(object);
  if (!entity) return spdlog::debug("EntitiesOnElementAdded() invalid-ref");
  const EntityType type = GetEntityType(*entity);
  spdlog::debug("EntitiesOnElementAdded() type={} id={} ptr={}", type.name, GetId(*entity), entity->ptr);
  if (state_->system.expired()) return;

  const cgmath::Transform3d& edit_transform = state_->edit_transform;
  switch (type.kind) {
    case EntityKind::kComponentInstance:
      return state_->Send(
          su::AddComponentInstanceMessage{ConvertInstance(SUComponentInstanceFromEntity(*entity), edit_transform)});
    case EntityKind::kGroup:
      return state_->Send(su::AddGroupMessage{ConvertGroup(SUGroupFromEntity(*entity), edit_transform)});
    case EntityKind::kFace:
      return state_->Send(
          su::AddFacesMessage{GetOwnerId(*entity), ConvertFaces({SUFaceFromEntity(*entity)}, edit_transform)});
    // A new edge sends nothing: only instances, groups and faces have a message for being added.
    case EntityKind::kEdge:
    case EntityKind::kOther:
      return;
  }
}

void SuModelManager::EntitiesOnElementModified(unsigned long object, int active_tool_id) {
  const auto entity = FromRuby(object);
  if (!entity) return spdlog::error("EntitiesOnElementModified() invalid-ref");
  const EntityType type = GetEntityType(*entity);
  spdlog::debug("EntitiesOnElementModified() type={} id={} active_tool_id={}", type.name, GetId(*entity),
                active_tool_id);
  if (state_->system.expired()) return;

  const cgmath::Transform3d& edit_transform = state_->edit_transform;
  std::vector<SUFaceRef> faces;
  switch (type.kind) {
    case EntityKind::kComponentInstance:
      return state_->Send(
          su::UpdateComponentInstanceMessage{ConvertInstance(SUComponentInstanceFromEntity(*entity), edit_transform)});
    case EntityKind::kGroup:
      return state_->Send(su::UpdateGroupMessage{ConvertGroup(SUGroupFromEntity(*entity), edit_transform)});
    case EntityKind::kFace:
      // If GetAdjacentFaces returns four faces here, five go out with the moved one; with another
      // tool active just the modified face does.
      if (active_tool_id == kPushPullToolId) faces = GetAdjacentFaces(SUFaceFromEntity(*entity));
      faces.insert(faces.begin(), SUFaceFromEntity(*entity));
      break;
    case EntityKind::kEdge:
      // Moving an edge reshapes the faces that it bounds, so those are updated. An edge with no
      // faces leaves the list empty, and nothing is sent.
      faces = GetFacesOfEdge(SUEdgeFromEntity(*entity));
      spdlog::debug("OnEdgeModified() edge-id={}, {} connected faces", GetId(*entity), faces.size());
      break;
    case EntityKind::kOther:
      break;
  }
  // The whole list goes out under the owner of the modified entity. This holds because an edge,
  // its faces and their neighbours lie in the same definition.
  if (!faces.empty()) state_->Send(su::UpdateFacesMessage{GetOwnerId(*entity), ConvertFaces(faces, edit_transform)});
}

void SuModelManager::EntitiesOnElementRemoved(unsigned long parent, int id) {
  if (state_->system.expired()) return;

  // A nil parent stands for the model. Removing entity 40 sends {kModelDefinitionId, 40} in that
  // case, and {12, 40} when the parent is an entity with id 12.
  if (IsNil(parent)) {
    spdlog::debug("EntitiesOnElementRemoved() removing entity-id={} from model.", id);
    return state_->Send(su::RemoveEntityMessage{su::kModelDefinitionId.Value(), id});
  }
  const auto definition = FromRuby(parent);
  if (!definition) return spdlog::debug("EntitiesOnElementRemoved(): invalid-entity-ref");
  const int parent_id = GetId(*definition);
  spdlog::debug("EntitiesOnElementRemoved() removing entity {} from parent {}", id, parent_id);
  state_->Send(su::RemoveEntityMessage{parent_id, id});
}

}  // namespace api
