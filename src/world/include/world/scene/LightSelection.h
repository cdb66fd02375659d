#pragma once

#include <optional>
#include <vector>

#include "util/UUID.h"
#include "world/Forward.h"

// Copies of one light of the host (a light in a component that is placed several times) are linked: they are selected
// and edited together.
namespace world {

// Context value, made by the editor. Without it the functions below select nothing.
struct SelectedLights {
  std::vector<util::UUID> ids;        // in the order of selection, each once
  std::optional<util::UUID> primary;  // the one that the editor shows
};

// Requests in the context: show the lights and scroll to the selection.
struct SelectLightTabRequest {};
struct ScrollToLightSelectionRequest {};

// The light itself and its copies.
std::vector<util::UUID> GetLinkedLightIds(const World& world, util::UUID light_id);

// Every light once, copies together.
std::vector<std::vector<util::UUID>> GetLinkedLightGroups(const World& world);

void SetLightSelection(World& world, std::vector<util::UUID> light_ids);
void SelectLight(World& world, util::UUID light_id);
void ToggleLightSelection(World& world, util::UUID light_id);

}  // namespace world
