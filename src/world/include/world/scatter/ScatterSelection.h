#pragma once

#include <cstddef>
#include <optional>
#include <span>

#include "util/UUID.h"
#include "world/Forward.h"
#include "world/scatter/Scatter.h"
#include "world/sketchup/SketchUpSelection.h"

// Fills scatters from what is selected in the host.
namespace world {

// Context value: the scatter that the editor shows.
struct SelectedScatter {
  std::optional<util::UUID> id;
};

// Request in the context: show the scatters.
struct SelectScatterTabRequest {};

void SelectScatter(World& world, util::UUID scatter_id);
std::optional<Entity> GetSelectedScatter(World& world);

// Selects the first scatter by name when none is selected.
std::optional<Entity> EnsureSelectedScatter(World& world);

ScatterInput MakeSurfaceInput(const SketchUpSelectedInstance& instance);
ScatterInput MakeObjectInput(const SketchUpSelectedInstance& instance);

// Both return how many inputs are new. Only what lies at the top of the model can be a surface.
std::size_t AddScatterSurfaces(Entity scatter, std::span<const SketchUpSelectedInstance> instances);
std::size_t AddScatterObjects(Entity scatter, std::span<const SketchUpSelectedInstance> instances);

// Empty when nothing lies at the top of the model: then there is nothing to scatter on.
std::optional<Entity> CreateScatterOnInstances(World& world, std::span<const SketchUpSelectedInstance> instances);

// Makes a scatter if there is none. Empty when nothing is selected.
std::optional<Entity> AddObjectsToSelectedScatter(World& world, std::span<const SketchUpSelectedInstance> instances);

}  // namespace world
