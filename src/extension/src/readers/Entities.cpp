/*
 * Turns script objects into host entities and finds who owns an entity or a collection, where a
 * valid definition reference takes precedence over the model.
 */
#include "readers/Entities.h"

#include <fmt/format.h>

#include "readers/Components.h"
#include "readers/Model.h"

namespace api {

std::optional<SUEntityRef> FromRuby(RUBY_VALUE object) {
  SUEntityRef entity{};
  const SUResult result = SUEntityFromRuby(object, &entity);
  // This one error means that the object is no usable entity, an ordinary answer for callers. Any
  // other ends the process through Abort.
  if (result == SU_ERROR_INVALID_ARGUMENT) return std::nullopt;
  if (result != SU_ERROR_NONE) Abort(fmt::format("SUEntityFromRuby failure: {}", SUResultToString(result)));
  return entity;
}

std::optional<world::SketchUpComponentDefinitionId> GetParentDefinitionId(SUEntityRef entity) {
  const SUEntitiesParent parent = Get(SUEntitiesGetParent, Get(SUEntityGetParentEntities, entity));
  if (!SUIsValid(parent.definition)) return std::nullopt;
  return GetId(parent.definition);
}

std::string GetEntitiesParentName(SUEntitiesRef entities) {
  const SUEntitiesParent parent = Get(SUEntitiesGetParent, entities);
  return SUIsValid(parent.definition) ? GetComponentDefinitionName(parent.definition) : GetModelName(parent.model);
}

}  // namespace api
