#pragma once

#include <optional>
#include <string>

#include "readers/HostCall.h"
#include "world/sketchup/SketchUpIds.h"

// What all entities have: an id, a type, an owner.
namespace api {

// Nothing for nil, an erased entity and any other object.
std::optional<SUEntityRef> FromRuby(RUBY_VALUE object);

// Nothing also for an entity of another kind than `downcast` is for.
template <class Ref>
std::optional<Ref> FromRuby(RUBY_VALUE object, Ref (*downcast)(SUEntityRef)) {
  const auto entity = FromRuby(object);
  const Ref result = entity ? downcast(*entity) : Ref{};
  return SUIsValid(result) ? std::optional(result) : std::nullopt;
}

inline int GetId(SUEntityRef entity) { return Get(SUEntityGetID, entity); }
inline auto GetId(SUComponentDefinitionRef definition) {
  return world::SketchUpComponentDefinitionId(GetId(SUComponentDefinitionToEntity(definition)));
}
inline auto GetId(SUComponentInstanceRef instance) {
  return world::SketchUpComponentInstanceId(GetId(SUComponentInstanceToEntity(instance)));
}
inline auto GetId(SUGroupRef group) { return world::SketchUpGroupId(GetId(SUGroupToEntity(group))); }
inline auto GetId(SUFaceRef face) { return world::SketchUpFaceId(GetId(SUFaceToEntity(face))); }
inline auto GetId(SULayerRef layer) { return world::SketchUpLayerId(GetId(SULayerToEntity(layer))); }
inline auto GetId(SULayerFolderRef folder) {
  return world::SketchUpLayerFolderId(GetId(SULayerFolderToEntity(folder)));
}
inline auto GetId(SUMaterialRef material) { return world::SketchUpMaterialId(GetId(SUMaterialToEntity(material))); }
inline auto GetId(SUSceneRef scene) { return world::SketchUpSceneId(GetId(SUSceneToEntity(scene))); }

inline std::int64_t GetPersistentId(SUEntityRef entity) { return Get(SUEntityGetPersistentID, entity); }

// The definition that holds an entity; nothing when the model itself does.
std::optional<world::SketchUpComponentDefinitionId> GetParentDefinitionId(SUEntityRef entity);
// The name of the definition or the model that owns a collection.
std::string GetEntitiesParentName(SUEntitiesRef entities);

// The host's variants number their types differently, so only the sources in versioned/ see those numbers.
enum class EntityKind { kComponentInstance, kGroup, kFace, kEdge, kOther };

struct EntityType {
  EntityKind kind;
  const char* name;  // the host's, as in "SURefType_Face"
};

EntityType GetEntityType(SUEntityRef entity);

}  // namespace api
