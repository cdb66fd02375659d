/*
 * Simulates the entity calls: finding an entity by its Ruby value, reading its IDs and container,
 * listing the contents of a collection and converting between kinds of reference. The calls with a
 * result pass __func__ on, so a function's own name is the key of its fault. The conversions skip
 * that path and can neither be given a fault nor be heard by the listener. Faces, instances and
 * groups lie in one mixed "elements" list, from which each call picks its kind.
 */
#include "Call.h"

using namespace sketchup;

namespace {

// The kind is a template argument because Filter is a plain function pointer, to which a lambda
// that captures the kind would not convert.
template <Kind kKind>
bool Is(const Object& object) {
  return object.kind == kKind;
}

}  // namespace

SUResult SUEntityFromRuby(RUBY_VALUE ruby_object, SUEntityRef* entity) {
  // Done by hand, since Call needs a reference and there is only a Ruby value so far.
  if (const Fault fault = BeginCall(__func__); fault.result != SU_ERROR_NONE) return fault.result;
  const Application& application = GetApplication();
  Object* object = application.find_ruby_object(ruby_object);
  // Find gives a pointer, so the presence of "id" counts and an ID of 0 passes. A missing "erased"
  // reads as false. The null check has to come first, as the others dereference the object.
  const bool is_live = object && object->Find<std::int64_t>("id") && !object->GetOrEmpty<bool>("erased") &&
                       object->GetOrEmpty<Object*>("model") == application.active_model;
  return is_live ? Deliver(SUEntityRef{object}, entity) : SU_ERROR_INVALID_ARGUMENT;
}

// Stored with 64 bits and narrowed on delivery, so IDs have to fit into 32.
SUResult SUEntityGetID(SUEntityRef entity, int32_t* id) { return Read(__func__, entity, "id", id); }

SUResult SUEntityGetPersistentID(SUEntityRef entity, int64_t* persistent_id) {
  return Read(__func__, entity, "persistent_id", persistent_id);
}

SUResult SUEntityGetParentEntities(SUEntityRef entity, SUEntitiesRef* parent_entities) {
  return Read(__func__, entity, "parent_entities", parent_entities);
}

// Unlike in Read, a missing property is no error but becomes a null reference: the model's own
// entities have no "definition" and still give SU_ERROR_NONE.
SUResult SUEntitiesGetParent(SUEntitiesRef entities, SUEntitiesParent* parent) {
  return Call(__func__, entities, [&](const Object& object, const Fault&) {
    return Deliver(SUEntitiesParent{{object.GetOrEmpty<Object*>("model")}, {object.GetOrEmpty<Object*>("definition")}},
                   parent);
  });
}

// Has to use the same list and filter as SUEntitiesGetFaces, or a buffer of this size would not
// fit what is fetched.
SUResult SUEntitiesGetNumFaces(SUEntitiesRef entities, size_t* count) {
  return Count(__func__, entities, "elements", count, Is<Kind::kFace>);
}

SUResult SUEntitiesGetFaces(SUEntitiesRef entities, size_t room, SUFaceRef items[], size_t* count) {
  return Fetch(__func__, entities, "elements", room, items, count, Is<Kind::kFace>);
}

SUResult SUEntitiesGetNumInstances(SUEntitiesRef entities, size_t* count) {
  return Count(__func__, entities, "elements", count, Is<Kind::kComponentInstance>);
}

SUResult SUEntitiesGetInstances(SUEntitiesRef entities, size_t room, SUComponentInstanceRef items[], size_t* count) {
  return Fetch(__func__, entities, "elements", room, items, count, Is<Kind::kComponentInstance>);
}

SUResult SUEntitiesGetNumGroups(SUEntitiesRef entities, size_t* count) {
  return Count(__func__, entities, "elements", count, Is<Kind::kGroup>);
}

SUResult SUEntitiesGetGroups(SUEntitiesRef entities, size_t room, SUGroupRef items[], size_t* count) {
  return Fetch(__func__, entities, "elements", room, items, count, Is<Kind::kGroup>);
}

SUEntityRef SUComponentDefinitionToEntity(SUComponentDefinitionRef definition) { return {definition.ptr}; }

SUComponentDefinitionRef SUComponentDefinitionFromEntity(SUEntityRef entity) {
  return {Downcast(entity, Kind::kComponentDefinition)};
}

SUEntityRef SUComponentInstanceToEntity(SUComponentInstanceRef instance) { return {instance.ptr}; }

SUComponentInstanceRef SUComponentInstanceFromEntity(SUEntityRef entity) {
  return {Downcast(entity, Kind::kComponentInstance)};
}

SUEntityRef SUEdgeToEntity(SUEdgeRef edge) { return {edge.ptr}; }

SUEdgeRef SUEdgeFromEntity(SUEntityRef entity) { return {Downcast(entity, Kind::kEdge)}; }

SUEntityRef SUFaceToEntity(SUFaceRef face) { return {face.ptr}; }

SUFaceRef SUFaceFromEntity(SUEntityRef entity) { return {Downcast(entity, Kind::kFace)}; }

SUEntityRef SUGroupToEntity(SUGroupRef group) { return {group.ptr}; }

SUGroupRef SUGroupFromEntity(SUEntityRef entity) { return {Downcast(entity, Kind::kGroup)}; }

SUEntityRef SULayerToEntity(SULayerRef layer) { return {layer.ptr}; }

SULayerRef SULayerFromEntity(SUEntityRef entity) { return {Downcast(entity, Kind::kLayer)}; }

SUEntityRef SULayerFolderToEntity(SULayerFolderRef folder) { return {folder.ptr}; }

SULayerFolderRef SULayerFolderFromEntity(SUEntityRef entity) { return {Downcast(entity, Kind::kLayerFolder)}; }

SUEntityRef SUMaterialToEntity(SUMaterialRef material) { return {material.ptr}; }

SUMaterialRef SUMaterialFromEntity(SUEntityRef entity) { return {Downcast(entity, Kind::kMaterial)}; }

SUEntityRef SUSceneToEntity(SUSceneRef scene) { return {scene.ptr}; }

SUSceneRef SUSceneFromEntity(SUEntityRef entity) { return {Downcast(entity, Kind::kScene)}; }

SUDrawingElementRef SUDrawingElementFromEntity(SUEntityRef entity) {
  // Kinds have no hierarchy, so the drawable ones are tried one by one; another drawable kind has
  // to be added here. A null entity matches none and gives null.
  for (const Kind kind : {Kind::kComponentInstance, Kind::kGroup, Kind::kFace, Kind::kEdge}) {
    if (Downcast(entity, kind)) return {entity.ptr};
  }
  return {};
}

// Needs no look at the kind, because the parameter's type already states it.
SUDrawingElementRef SUFaceToDrawingElement(SUFaceRef face) { return {face.ptr}; }
