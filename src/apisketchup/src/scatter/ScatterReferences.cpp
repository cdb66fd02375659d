/*
 * Resolves what a scatter recorded, a persistent id and a name, to materials, definitions and
 * objects in the world. Materials and definitions share one search, in which an id match wins over
 * a name match. Surfaces go another way: the matching instances and groups are each expanded into
 * the objects of their tree.
 */
#include "scatter/ScatterReferences.h"

#include "geometry/ObjectTreeBuilder.h"
#include "world/World.h"
#include "world/scene/Object.h"
#include "world/sketchup/Skatter.h"
#include "world/sketchup/SketchUpMaterial.h"
#include "world/sketchup/SketchUpModel.h"

namespace su {
namespace {

template <class Record, class Ref>
bool HasId(const Record& record, const Ref& ref) {
  // Two things that both lack an id would match without the first test.
  return ref.persistent_id != world::kNoPersistentId && record.persistent_id == ref.persistent_id;
}

template <class Record, class Ref>
bool HasName(const Record& record, const Ref& ref) {
  return !ref.name.empty() && record.name == ref.name;
}

template <class Record, class Ref>
std::optional<world::Entity> FindByIdOrName(world::World& world, const Ref& ref) {
  std::optional<world::Entity> named;
  // An id match ends the search, while the first name match has to wait until every record was
  // seen. For the reference (9, "Oak") and the records (5, "Oak") and (9, "Elm"), the second is
  // found.
  for (const auto& [id, record] : world.view<Record>().each()) {
    if (HasId(record, ref)) return world.GetEntity(id);
    if (!named && HasName(record, ref)) named = world.GetEntity(id);
  }
  return named;
}

}  // namespace

std::optional<util::UUID> FindMaterial(world::World& world, const world::ScatterMaterialRef& ref) {
  const auto entity = FindByIdOrName<world::SketchUpMaterial>(world, ref);
  return entity ? std::optional(entity->Get<util::UUID>()) : std::nullopt;
}

std::optional<world::Entity> FindDefinition(world::World& world, const world::ScatterRef& ref) {
  return FindByIdOrName<world::SketchUpComponentDefinition>(world, ref);
}

std::vector<util::UUID> FindSurfaceObjects(world::World& world, const world::ScatterRef& ref) {
  std::vector<util::UUID> objects;
  if (ref.type == world::ScatterRefType::kModelRoot) {
    const auto* model = world.ctx().find<world::SketchUpModel>();
    if (model && world.HasEntityUUID(model->object_id)) objects.push_back(model->object_id);
    return objects;
  }

  for (const auto& [id, instance] : world.view<world::SketchUpInstanceOrGroup>().each()) {
    const bool is_meant = ref.persistent_id == world::kNoPersistentId ? HasName(instance, ref) : HasId(instance, ref);
    // The loop goes on after a match, since several instances can bear one name and the surface is
    // then all of them.
    if (!is_meant || world.all_of<world::SkatterCompositionId>(id)) continue;
    const auto* tree = world.try_get<world::ObjectTreeRoot>(id);
    const auto root = tree ? world.GetByUUID(tree->id) : std::nullopt;
    if (!root) continue;
    for (const world::Entity entity : GetTree(*root)) {
      if (entity.Has<world::Object>()) objects.push_back(entity.Get<util::UUID>());
    }
  }
  return objects;
}

}  // namespace su
