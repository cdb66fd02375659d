/*
 * Sorts an entity into the few kinds that the readers tell apart, and gives the name of its exact
 * type as well.
 */
#include <iterator>
#include <string>

#include "SketchUpAPI/versioned.h"
#include "readers/Entities.h"

namespace api {
namespace {

const char* SURefTypeToString(SURefType type) {
#define NAME(name) "SURefType_" #name,
  // The empty text takes index 0, so names and types match only while SU_REF_TYPES lists the types
  // in order from 1.
  static constexpr const char* kNames[] = {"", SU_REF_TYPES(NAME)};
#undef NAME
  // The cast makes a negative type huge, so this one test covers both ends.
  if (static_cast<std::size_t>(type) >= std::size(kNames)) Abort("Invalid SURefType: " + std::to_string(type));
  return kNames[type];
}

EntityKind ToKind(SURefType type) {
  if (type == SURefType_ComponentInstance) return EntityKind::kComponentInstance;
  if (type == SURefType_Group) return EntityKind::kGroup;
  if (type == SURefType_Face) return EntityKind::kFace;
  return type == SURefType_Edge ? EntityKind::kEdge : EntityKind::kOther;
}

}  // namespace

EntityType GetEntityType(SUEntityRef entity) {
  const SURefType type = SUEntityGetType(entity);
  return {ToKind(type), SURefTypeToString(type)};
}

}  // namespace api
