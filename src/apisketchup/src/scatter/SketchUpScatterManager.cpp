/*
 * Keeps the ScatterSources of each scatter in step with the world: which objects a surface input
 * means, and which baked mesh an object input strews. Update first asks whether anything relevant
 * has changed and then resolves all scatters again. Prototypes are shared through a map and live
 * by mark and sweep: the `used` flags are lowered, resolving raises those still wanted, and the
 * rest are deleted. Dirty marks must still be there at that time, since both the test for changes
 * and the choice of prototypes to bake again read them.
 */
#include "scatter/SketchUpScatterManager.h"

#include <spdlog/spdlog.h>

#include <algorithm>

#include "geometry/ReplaceMesh.h"
#include "scatter/BakePrototype.h"
#include "scatter/ScatterReferences.h"
#include "world/World.h"
#include "world/scene/Object.h"
#include "world/sketchup/SketchUpMaterial.h"

namespace su {
namespace {

template <class... Components>
bool IsAnyDirty(world::World& world) {
  return (... || !world.view<world::Dirty, Components>().empty());
}

// A deleted entity can't carry a Dirty mark, so flags in the context tell of deletions.
bool HasGeometryChanged(world::World& world) {
  return IsAnyDirty<world::Object, world::Mesh, world::SketchUpComponentDefinition, world::SketchUpInstanceOrGroup>(
             world) ||
         world.ctx().contains<world::ObjectDeleted>() || world.ctx().contains<world::MeshDeleted>();
}

bool HaveScattersChanged(world::World& world) {
  if (IsAnyDirty<world::Scatter>(world) || world.ctx().contains<world::ScatterDeleted>()) return true;
  // The mark of an edit that is made later in the frame doesn't last until here.
  for (const auto& [id, scatter] : world.view<world::Scatter>().each()) {
    const auto* sources = world.try_get<world::ScatterSources>(id);
    // Resolve stores the inputs it worked from, so a difference means an edit since then, and no
    // sources at all mean a scatter that was not resolved yet.
    if (!sources || sources->inputs != scatter.inputs) return true;
  }
  return false;
}

std::optional<world::ScatterSurfaceSource> ResolveSurface(world::World& world, const world::ScatterInput& input,
                                                          std::size_t index) {
  world::ScatterSurfaceSource surface;
  surface.input_index = index;
  for (const world::ScatterMaterialRef& ref : input.materials) {
    if (const auto material = FindMaterial(world, ref)) surface.materials.push_back(*material);
  }
  // With three materials named and two found, one is missing and the surface is still resolved
  // with the two. With none found of three, the input fails as a whole.
  surface.missing_materials = input.materials.size() - surface.materials.size();
  // An empty filter would let every face through.
  if (surface.materials.empty() && surface.missing_materials > 0) return std::nullopt;

  surface.objects = FindSurfaceObjects(world, input.ref);
  if (surface.objects.empty()) return std::nullopt;
  return surface;
}

}  // namespace

void SketchUpScatterManager::Update() {
  // Erasing tells whether the mark was there. It is done before the decision below, so that the
  // mark is used up even when there are no scatters.
  const bool have_materials_changed = world_.ctx().erase<world::SketchUpMaterialsChanged>();
  // Without scatters the only work left is to delete the prototypes of the last ones.
  const bool needs_update = world_.view<world::Scatter>().empty()
                                ? !prototypes_.empty()
                                : have_materials_changed || HasGeometryChanged(world_) || HaveScattersChanged(world_);
  if (!needs_update) return;

  for (auto& [key, prototype] : prototypes_) prototype.used = false;
  for (const auto id : world_.view<world::Scatter>()) Resolve(world_.GetEntity(id));
  DeleteUnusedPrototypes();
}

void SketchUpScatterManager::Clear() {
  for (const auto id : world_.view<world::Scatter>()) world::DeleteScatterEntity(world_, world_.GetEntity(id));
  for (auto& [key, prototype] : prototypes_) prototype.used = false;
  DeleteUnusedPrototypes();
}

void SketchUpScatterManager::Resolve(world::Entity scatter) {
  world::ScatterSources found;
  found.inputs = scatter.Get<world::Scatter>().inputs;
  const auto add = [&](auto& list, auto source) {
    // One flag for each input, in the order of the inputs, while the two lists hold only what was
    // found. The sources keep the input's index for that reason.
    found.resolved.push_back(source.has_value());
    if (source) list.push_back(std::move(*source));
  };
  for (std::size_t i = 0; i < found.inputs.size(); ++i) {
    if (found.inputs[i].role == world::ScatterInputRole::kObject) {
      add(found.objects, ResolveObject(found.inputs[i], i));
    } else {
      add(found.surfaces, ResolveSurface(world_, found.inputs[i], i));
    }
  }

  // A new version makes the scatter place all its copies again.
  auto& sources = scatter.GetOrEmplace<world::ScatterSources>();
  // The inputs themselves are not compared: an edit that leads to the same sources keeps the
  // version, say 4, and only a real difference makes it 5.
  const bool is_same =
      found.surfaces == sources.surfaces && found.objects == sources.objects && found.resolved == sources.resolved;
  found.version = is_same ? sources.version : sources.version + 1;
  sources = std::move(found);
}

std::optional<world::ScatterObjectSource> SketchUpScatterManager::ResolveObject(const world::ScatterInput& input,
                                                                                std::size_t index) {
  const auto definition = FindDefinition(world_, input.ref);
  if (!definition) return std::nullopt;
  // A material that can't be found counts as none, and the input still resolves.
  const Prototype& prototype =
      GetPrototype(*definition, input.material ? FindMaterial(world_, *input.material) : std::nullopt);
  return world::ScatterObjectSource{index, prototype.mesh_id, prototype.bounds};
}

const SketchUpScatterManager::Prototype& SketchUpScatterManager::GetPrototype(world::Entity definition,
                                                                              std::optional<util::UUID> material) {
  const auto& record = definition.Get<world::SketchUpComponentDefinition>();
  // A new key gets an empty entry, with id 0 standing for no material. References into a std::map
  // outlast later insertions, so the result stays valid until the entry is erased.
  Prototype& prototype = prototypes_[{record.id.Value(), material.value_or(util::UUID(0))}];
  // Only the first request in an update goes on to check and bake; the others get the same
  // prototype at once.
  if (std::exchange(prototype.used, true)) return prototype;
  auto mesh = world_.GetByUUID(prototype.mesh_id);
  if (mesh && !IsOutdated(prototype)) return prototype;

  BakedPrototype baked = BakePrototype(world_, tables_, definition, material);
  // Baking again fills the old mesh entity, so the mesh id that scatters hold stays the same.
  if (!mesh) mesh = world::CreateMeshEntity(world_, {});
  ReplaceMesh(*mesh, baked.mesh);
  prototype.mesh_id = mesh->Get<util::UUID>();
  prototype.bounds = baked.bounds;
  prototype.dependencies = std::move(baked.dependencies);
  spdlog::debug("Baked scatter prototype for component definition '{}': {} triangles, mesh_id={}", record.name,
                baked.mesh->index.size(), prototype.mesh_id);
  return prototype;
}

bool SketchUpScatterManager::IsOutdated(const Prototype& prototype) const {
  return std::ranges::any_of(prototype.dependencies, [&](util::UUID id) {
    const auto entity = world_.GetByUUID(id);
    // A dependency that has gone counts as changed, because the baked mesh may still show it.
    return !entity || entity->Has<world::Dirty>();
  });
}

void SketchUpScatterManager::DeleteUnusedPrototypes() {
  for (auto entry = prototypes_.begin(); entry != prototypes_.end();) {
    if (entry->second.used) {
      ++entry;
    } else {
      world_.DeleteEntityByUUID(entry->second.mesh_id);
      world_.ctx().emplace<world::MeshDeleted>();
      // Erasing ends the iterator's validity, so the loop goes on from the one that erase returns.
      entry = prototypes_.erase(entry);
    }
  }
}

}  // namespace su
