/*
 * Reads component definitions, instances and groups from SketchUp into the renderer's records.
 * Instances and groups share ReadElement for what they have in common and then get their own id,
 * definition and name; light data is read for instances only. ConvertDefinition adds the direct
 * children to a definition's record. Callers must pass the edit transform that is valid at the
 * time of reading, as its inverse is applied to each placement.
 */
#include "readers/Components.h"

#include "apisketchup/LightComponents.h"
#include "readers/Entities.h"
#include "readers/Materials.h"
#include "readers/Units.h"

namespace api {
namespace {

// What instances and groups have alike.
world::SketchUpInstanceOrGroup ReadElement(SUEntityRef entity, const SUTransformation& transform,
                                           const cgmath::Transform3d& edit_transform) {
  const SUDrawingElementRef element = SUDrawingElementFromEntity(entity);
  // The inverse on the left takes the placement of the open component out again: if that moves by
  // 5 along x and the host reports the child at 7, the record gets 2. With an identity transform
  // nothing changes.
  world::SketchUpInstanceOrGroup record{.parent_definition_id = GetParentDefinitionId(entity),
                                        .visible = !Get(SUDrawingElementGetHidden, element),
                                        .transform = edit_transform.inverse * ToAffine(transform),
                                        .persistent_id = GetPersistentId(entity)};
  // An element without a layer or a material is normal, so these reads may fail, and the fields
  // then keep their defaults.
  if (const auto layer = TryGet(SUDrawingElementGetLayer, element)) record.layer_id = GetId(*layer);
  if (const auto material = TryGet(SUDrawingElementGetMaterial, element)) {
    const auto texture = TryGet(SUMaterialGetTexture, *material);
    record.material_id = GetId(*material);
    // A material without a texture gets the scale 1 by 1, which leaves sizes as they are.
    record.texture_scale = texture ? GetTextureScale(*texture) : cgmath::Tuple2<float>{1, 1};
  }
  return record;
}

}  // namespace

std::string GetComponentDefinitionName(SUComponentDefinitionRef definition) {
  return GetTextOrEmpty(SUComponentDefinitionGetName, definition);
}

std::string GetComponentDefinitionDescription(SUComponentDefinitionRef definition) {
  return GetTextOrEmpty(SUComponentDefinitionGetDescription, definition);
}

// The two calls have to be for the same kind of entity, since the first gives the size of the list
// that the second fills.
std::vector<SUComponentInstanceRef> GetComponentInstances(SUEntitiesRef entities) {
  return GetList(SUEntitiesGetNumInstances, SUEntitiesGetInstances, entities);
}

std::vector<SUGroupRef> GetGroups(SUEntitiesRef entities) {
  return GetList(SUEntitiesGetNumGroups, SUEntitiesGetGroups, entities);
}

// A light is known by the name of its definition alone; a name that FindLightType doesn't find
// makes this an ordinary instance. The persistent id is the instance's and not the definition's,
// so two copies of one light stay apart.
std::optional<world::SketchUpInstanceLight> GetLightInfo(SUComponentInstanceRef instance) {
  const std::string name = GetComponentDefinitionName(Get(SUComponentInstanceGetDefinition, instance));
  const auto type = su::FindLightType(name);
  if (!type) return std::nullopt;
  return {{*type, GetPersistentId(SUComponentInstanceToEntity(instance))}};
}

world::SketchUpInstanceOrGroup ConvertInstance(SUComponentInstanceRef instance,
                                               const cgmath::Transform3d& edit_transform) {
  auto record = ReadElement(SUComponentInstanceToEntity(instance), Get(SUComponentInstanceGetTransform, instance),
                            edit_transform);
  record.id = {GetId(instance)};
  record.definition_id = GetId(Get(SUComponentInstanceGetDefinition, instance));
  record.name = GetTextOrEmpty(SUComponentInstanceGetName, instance);
  record.light = GetLightInfo(instance);
  return record;
}

world::SketchUpInstanceOrGroup ConvertGroup(SUGroupRef group, const cgmath::Transform3d& edit_transform) {
  auto record = ReadElement(SUGroupToEntity(group), Get(SUGroupGetTransform, group), edit_transform);
  record.id = {GetId(group)};
  // A group has a definition behind it in the host as well, so its contents are found through
  // definition_id just as for an instance.
  record.definition_id = GetId(Get(SUGroupGetDefinition, group));
  record.name = GetTextOrEmpty(SUGroupGetName, group);
  return record;
}

world::SketchUpComponentDefinition ConvertDefinition(SUComponentDefinitionRef definition,
                                                     const cgmath::Transform3d& edit_transform) {
  world::SketchUpComponentDefinition result{
      .id = GetId(definition),
      .name = GetComponentDefinitionName(definition),
      .description = GetComponentDefinitionDescription(definition),
      .persistent_id = GetPersistentId(SUComponentDefinitionToEntity(definition))};

  // Only the direct children are read. What lies deeper belongs to the children's own definitions,
  // which their definition_id names.
  const SUEntitiesRef entities = Get(SUComponentDefinitionGetEntities, definition);
  for (const auto instance : GetComponentInstances(entities))
    result.instances.push_back(ConvertInstance(instance, edit_transform));
  // Groups follow the instances in the same list: three instances and two groups give five
  // children.
  for (const auto group : GetGroups(entities)) result.instances.push_back(ConvertGroup(group, edit_transform));
  // This overwrites the id that ReadElement has read, so it must come after both loops. Records
  // from a direct call of ConvertInstance or ConvertGroup keep theirs, and so does the light data
  // inside a child.
  for (auto& child : result.instances) child.persistent_id = -1;
  return result;
}

}  // namespace api
