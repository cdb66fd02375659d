/*
 * Describes a selected group or component instance: its own id and name, its definition, its
 * material and its bounds. ConvertSelectedInstance finds out which of the two kinds the entity is
 * and fetches name and definition with the matching calls; Describe does the rest for both alike.
 */
#include "readers/Selection.h"

#include "readers/Components.h"
#include "readers/Entities.h"
#include "readers/Materials.h"
#include "readers/Units.h"

namespace api {
namespace {

// Two opposite corners are enough to span the box. They arrive in inches and are converted before
// they extend the bounds.
std::optional<cgmath::Bounds3f> ReadBounds(SUDrawingElementRef element) {
  const auto box = TryGet(SUDrawingElementGetBoundingBox, element);
  if (!box) return std::nullopt;

  cgmath::Bounds3f bounds;
  Extend(bounds, ToMetres(box->min_point));
  Extend(bounds, ToMetres(box->max_point));
  return bounds;
}

// An instance without a name of its own goes by its definition's name. Without a parent definition
// it counts as top level.
world::SketchUpSelectedInstance Describe(SUEntityRef entity, const std::string& name,
                                         SUComponentDefinitionRef definition) {
  const std::string definition_name = GetComponentDefinitionName(definition);
  world::SketchUpSelectedInstance result{
      .instance = {world::ScatterRefType::kInstance, GetPersistentId(entity), name.empty() ? definition_name : name},
      .definition = {world::ScatterRefType::kDefinition, GetPersistentId(SUComponentDefinitionToEntity(definition)),
                     definition_name},
      .top_level = !GetParentDefinitionId(entity)};

  const SUDrawingElementRef element = SUDrawingElementFromEntity(entity);
  // Without a material of its own, the result keeps the default one.
  if (const auto material = TryGet(SUDrawingElementGetMaterial, element)) {
    result.material = {GetPersistentId(SUMaterialToEntity(*material)), GetMaterialName(*material)};
  }
  // Bounds are read at the top level only; a nested instance goes without.
  if (result.top_level) result.bounds = ReadBounds(element);
  return result;
}

}  // namespace

std::optional<world::SketchUpSelectedInstance> ConvertSelectedInstance(SUEntityRef entity) {
  if (const SUGroupRef group = SUGroupFromEntity(entity); SUIsValid(group)) {
    return Describe(entity, GetTextOrEmpty(SUGroupGetName, group), Get(SUGroupGetDefinition, group));
  }
  const SUComponentInstanceRef instance = SUComponentInstanceFromEntity(entity);
  // An invalid reference here means that the entity is neither group nor component instance, so
  // this test must precede GetLightInfo.
  if (!SUIsValid(instance) || GetLightInfo(instance)) return std::nullopt;
  return Describe(entity, GetTextOrEmpty(SUComponentInstanceGetName, instance),
                  Get(SUComponentInstanceGetDefinition, instance));
}

}  // namespace api
