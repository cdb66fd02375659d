/*
 * Creates, names and deletes scatter entities and edits the list of inputs and surface materials
 * they hold. References are matched by persistent id or name through NameTheSame, which both the
 * material functions and AddScatterInput build on. Deleting a scatter also clears the selection
 * that points to it and leaves a ScatterDeleted marker in the context.
 */
#include "world/scatter/Scatter.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <set>

#include "world/World.h"
#include "world/scatter/ScatterInstances.h"
#include "world/scatter/ScatterSelection.h"
#include "world/scatter/ScatterSources.h"

namespace world {

namespace {

// Two references agree by their persistent ids or, where one lacks it, by their names.
template <class Ref>
bool NameTheSame(const Ref& a, const Ref& b) {
  // Ids 7 and 9 differ even under one name, while 7 and a missing id agree if the names do.
  // Agreement therefore doesn't carry over from one pair to the next, so it can't serve as a key
  // for sorting or hashing.
  if (a.persistent_id != kNoPersistentId && b.persistent_id != kNoPersistentId) {
    return a.persistent_id == b.persistent_id;
  }
  return a.name == b.name;
}

bool IsSameThing(const ScatterRef& a, const ScatterRef& b) {
  if (a.type != b.type) return false;
  // There is only one model root.
  return a.type == ScatterRefType::kModelRoot || NameTheSame(a, b);
}

auto FindMaterial(const std::vector<ScatterMaterialRef>& materials, const ScatterMaterialRef& material) {
  return std::ranges::find_if(materials, [&](const auto& held) { return IsSameScatterMaterial(held, material); });
}

}  // namespace

std::string ToString(ScatterInputRole role) { return role == ScatterInputRole::kSurface ? "Surface" : "Object"; }

// Sources and instances start out empty and are attached here so that a new scatter has all three
// components from the start.
Entity CreateScatterEntity(World& world, const std::string& name, const Scatter& scatter) {
  Entity entity = world.CreateEntity(name);
  entity.Emplace<Scatter>(scatter);
  entity.Emplace<ScatterSources>();
  entity.Emplace<ScatterInstances>();
  return entity;
}

void DeleteScatterEntity(World& world, Entity scatter) {
  // The selection is checked before the deletion, as the scatter's id can't be read from it
  // afterwards.
  if (auto* selected = world.ctx().find<SelectedScatter>(); selected && selected->id == scatter.Get<util::UUID>()) {
    selected->id.reset();
  }
  world.DeleteEntity(scatter);
  world.ctx().emplace<ScatterDeleted>();
}

std::string MakeUniqueScatterName(const World& world) {
  std::set<std::string> taken;
  for (const auto id : world.view<Scatter>()) taken.insert(world.get<EntityName>(id).name);

  std::string name = "Scatter";
  // Takes the lowest free number: with "Scatter" and "Scatter 3" taken, the result is "Scatter 2".
  for (int number = 2; taken.contains(name); ++number) name = fmt::format("Scatter {}", number);
  return name;
}

cgmath::RgbColor<float> GetScatterObjectColor(std::size_t index) {
  constexpr std::array<cgmath::RgbColor<float>, 6> kPalette = {{{1.0f, 0.58f, 0.02f},
                                                                {0.2f, 0.67f, 0.95f},
                                                                {0.93f, 0.3f, 0.6f},
                                                                {0.45f, 0.8f, 0.25f},
                                                                {0.62f, 0.42f, 0.95f},
                                                                {0.98f, 0.86f, 0.2f}}};
  // Colors repeat after six, so index 7 gets the same one as index 1.
  return kPalette[index % kPalette.size()];
}

bool IsSameScatterMaterial(const ScatterMaterialRef& a, const ScatterMaterialRef& b) { return NameTheSame(a, b); }

bool HasScatterSurfaceMaterial(const ScatterInput& surface, const ScatterMaterialRef& material) {
  return FindMaterial(surface.materials, material) != surface.materials.end();
}

void ToggleScatterSurfaceMaterial(ScatterInput& surface, const ScatterMaterialRef& material) {
  // Looks up by the same rule as HasScatterSurfaceMaterial, so a material shown as present is
  // removed rather than added twice.
  const auto found = FindMaterial(surface.materials, material);
  if (found != surface.materials.end()) {
    surface.materials.erase(found);
  } else {
    surface.materials.push_back(material);
  }
}

bool AddScatterInput(Scatter& scatter, const ScatterInput& input) {
  // One component may be strewn in several materials.
  const bool is_present = std::ranges::any_of(scatter.inputs, [&](const ScatterInput& held) {
    // Surfaces match by role and reference alone; objects must also have the same material, so one
    // component in two materials makes two inputs.
    return held.role == input.role && IsSameThing(held.ref, input.ref) &&
           (input.role == ScatterInputRole::kSurface || held.material == input.material);
  });
  if (!is_present) scatter.inputs.push_back(input);
  // False tells the caller that the input was already there and the scatter is unchanged.
  return !is_present;
}

}  // namespace world
