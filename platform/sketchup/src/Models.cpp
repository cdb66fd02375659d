/*
 * Gives access to the active model and to what hangs directly on it: camera, entities, layers,
 * materials, definitions, dictionaries and options. SUApplicationGetActiveModel is the entry
 * point, and its reference is what the model functions take. Component and group definitions share
 * one stored list and are told apart by a flag. Options are reached in two steps, first the
 * provider by name and then the value by key.
 */
#include "Call.h"

using namespace sketchup;

namespace {

// A definition without the flag counts as a component's. As the other filter is the plain
// negation, each definition lands in exactly one of the two lists.
bool IsOfGroup(const Object& definition) { return definition.GetOrEmpty<bool>("group"); }
bool IsOfComponent(const Object& definition) { return !IsOfGroup(definition); }

}  // namespace

SUResult SUApplicationGetActiveModel(SUModelRef* model) {
  // There is no reference to pass to Call here, so the function begins the call and evaluates the
  // fault itself.
  const Fault fault = BeginCall(__func__);
  if (fault.result != SU_ERROR_NONE) return fault.result;
  // A fault that asks for a null reference is treated as if no model were open, and so ends in the
  // same SU_ERROR_NO_DATA.
  Object* active = fault.null_reference ? nullptr : GetApplication().active_model;
  return active ? Deliver(SUModelRef{active}, model) : SU_ERROR_NO_DATA;
}

SUResult SUModelGetName(SUModelRef model, SUStringRef* name) { return Read(__func__, model, "name", name); }

SUResult SUModelGetCamera(SUModelRef model, SUCameraRef* camera) { return Read(__func__, model, "camera", camera); }

SUResult SUModelGetShadowInfo(SUModelRef model, SUShadowInfoRef* shadow_info) {
  return Read(__func__, model, "shadow_info", shadow_info);
}

SUResult SUModelGetEntities(SUModelRef model, SUEntitiesRef* entities) {
  return Read(__func__, model, "entities", entities);
}

SUResult SUModelGetActiveLayer(SUModelRef model, SULayerRef* active_layer) {
  return Read(__func__, model, "active_layer", active_layer);
}

SUResult SUModelGetOptionsManager(SUModelRef model, SUOptionsManagerRef* options) {
  return Read(__func__, model, "options", options);
}

SUResult SUModelGetNumAttributeDictionaries(SUModelRef model, size_t* count) {
  return Count(__func__, model, "attribute_dictionaries", count);
}

SUResult SUModelGetAttributeDictionaries(SUModelRef model, size_t room, SUAttributeDictionaryRef items[],
                                         size_t* count) {
  return Fetch(__func__, model, "attribute_dictionaries", room, items, count);
}

SUResult SUAttributeDictionaryGetName(SUAttributeDictionaryRef dictionary, SUStringRef* name) {
  return Read(__func__, dictionary, "name", name);
}

SUResult SUModelGetNumComponentDefinitions(SUModelRef model, size_t* count) {
  // Of five definitions with two flagged as groups, this counts 3 and
  // SUModelGetNumGroupDefinitions counts 2.
  return Count(__func__, model, "definitions", count, IsOfComponent);
}

SUResult SUModelGetComponentDefinitions(SUModelRef model, size_t room, SUComponentDefinitionRef items[],
                                        size_t* count) {
  return Fetch(__func__, model, "definitions", room, items, count, IsOfComponent);
}

SUResult SUModelGetNumGroupDefinitions(SUModelRef model, size_t* count) {
  return Count(__func__, model, "definitions", count, IsOfGroup);
}

SUResult SUModelGetGroupDefinitions(SUModelRef model, size_t room, SUComponentDefinitionRef items[], size_t* count) {
  // Uses the same reference type as components, so the definition getters work on these too.
  return Fetch(__func__, model, "definitions", room, items, count, IsOfGroup);
}

SUResult SUModelGetNumMaterials(SUModelRef model, size_t* count) { return Count(__func__, model, "materials", count); }

SUResult SUModelGetMaterials(SUModelRef model, size_t room, SUMaterialRef items[], size_t* count) {
  return Fetch(__func__, model, "materials", room, items, count);
}

SUResult SUOptionsManagerGetOptionsProviderByName(SUOptionsManagerRef manager, const char* name,
                                                  SUOptionsProviderRef* provider) {
  // The caller's name serves directly as the property name, so providers are stored on the manager
  // under the names they are asked for.
  return Read(__func__, manager, name, provider);
}

SUResult SUOptionsProviderGetValue(SUOptionsProviderRef provider, const char* key, SUTypedValueRef* value) {
  // The value arrives in a typed value, which is then read with the getter that fits its type.
  return Read(__func__, provider, key, value);
}
