/*
 * Turns instances selected in SketchUp into scatter inputs and keeps track of the selected
 * scatter. The selection lives in the world's context as an id, so it is looked up anew on each
 * use. AddInputs is the common path for surfaces and objects, and the two functions that work on a
 * world create a scatter where needed, fill it and then select it.
 */
#include "world/scatter/ScatterSelection.h"

#include <algorithm>

#include "world/World.h"

namespace world {

namespace {

// Counts the inputs that were really added, leaving out duplicates and instances for which
// make_input returns nothing. The scatter is marked dirty only if that count is above zero.
template <class MakeInput>
std::size_t AddInputs(Entity scatter, std::span<const SketchUpSelectedInstance> instances, MakeInput make_input) {
  std::size_t count = 0;
  for (const SketchUpSelectedInstance& instance : instances) {
    const std::optional<ScatterInput> input = make_input(instance);
    if (input && AddScatterInput(scatter.Get<Scatter>(), *input)) ++count;
  }
  if (count > 0) scatter.MarkDirty();
  return count;
}

}  // namespace

bool SketchUpSelection::HasTopLevelInstance() const {
  return std::ranges::any_of(instances, &SketchUpSelectedInstance::top_level);
}

void SelectScatter(World& world, util::UUID scatter_id) {
  // emplace returns the SelectedScatter already in the context if there is one, so its id is
  // overwritten either way.
  world.ctx().emplace<SelectedScatter>().id = scatter_id;
  world.ctx().emplace<SelectScatterTabRequest>();
}

std::optional<Entity> GetSelectedScatter(World& world) {
  const auto* selected = world.ctx().find<SelectedScatter>();
  if (!selected || !selected->id) return std::nullopt;

  const auto entity = world.GetByUUID(*selected->id);
  // The id may outlive its entity, or name one that is no scatter; both count as no selection.
  return entity && entity->Has<Scatter>() ? entity : std::nullopt;
}

std::optional<Entity> EnsureSelectedScatter(World& world) {
  if (const auto selected = GetSelectedScatter(world)) return selected;

  const auto scatters = world.view<Scatter>();
  // Names compare as plain text, so "Scatter 10" comes before "Scatter 2".
  const auto first = std::ranges::min_element(
      scatters, {}, [&](entt::entity id) -> const std::string& { return world.get<EntityName>(id).name; });
  if (first == scatters.end()) return std::nullopt;

  const Entity scatter = world.GetEntity(*first);
  // Sets the id without the tab request that SelectScatter would add.
  world.ctx().emplace<SelectedScatter>().id = scatter.Get<util::UUID>();
  return scatter;
}

// A surface refers to the one placed instance, whereas an object refers to the definition that its
// copies share and brings its material along.
ScatterInput MakeSurfaceInput(const SketchUpSelectedInstance& instance) {
  return {.role = ScatterInputRole::kSurface, .ref = instance.instance};
}

ScatterInput MakeObjectInput(const SketchUpSelectedInstance& instance) {
  return {.role = ScatterInputRole::kObject, .ref = instance.definition, .material = instance.material};
}

std::size_t AddScatterSurfaces(Entity scatter, std::span<const SketchUpSelectedInstance> instances) {
  return AddInputs(scatter, instances, [](const SketchUpSelectedInstance& instance) {
    // Nested instances are passed over.
    return instance.top_level ? std::optional(MakeSurfaceInput(instance)) : std::nullopt;
  });
}

std::size_t AddScatterObjects(Entity scatter, std::span<const SketchUpSelectedInstance> instances) {
  return AddInputs(scatter, instances, MakeObjectInput);
}

std::optional<Entity> CreateScatterOnInstances(World& world, std::span<const SketchUpSelectedInstance> instances) {
  // Checked up front so that no scatter without surfaces is left behind.
  if (!std::ranges::any_of(instances, &SketchUpSelectedInstance::top_level)) return std::nullopt;

  const Entity scatter = CreateScatterEntity(world, MakeUniqueScatterName(world), Scatter{});
  AddScatterSurfaces(scatter, instances);
  SelectScatter(world, scatter.Get<util::UUID>());
  return scatter;
}

std::optional<Entity> AddObjectsToSelectedScatter(World& world, std::span<const SketchUpSelectedInstance> instances) {
  if (instances.empty()) return std::nullopt;

  // Reuses the selected scatter or the first by name, and creates one only if the world has none.
  std::optional<Entity> scatter = EnsureSelectedScatter(world);
  if (!scatter) scatter = CreateScatterEntity(world, MakeUniqueScatterName(world), Scatter{});
  AddScatterObjects(*scatter, instances);
  SelectScatter(world, scatter->Get<util::UUID>());
  // The scatter is returned even if all the objects were in it already.
  return scatter;
}

}  // namespace world
