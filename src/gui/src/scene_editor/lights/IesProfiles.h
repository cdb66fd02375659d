#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "util/UUID.h"
#include "world/Forward.h"
#include "world/scene/Light.h"

// Gives spot lights their photometric profiles, built in or from a file.
namespace gui {

// Context value.
struct IesLightEditorState {
  struct PendingImport {
    util::UUID light;                 // the one that was displayed when the dialog opened
    std::vector<util::UUID> targets;  // those that were selected then
  };

  std::optional<PendingImport> pending_import;
  std::unordered_map<util::UUID, std::string> import_errors;  // by light
};

// Returns whether that changed the light.
bool SelectIesProfile(world::SpotLight& light, const world::IesProfile& profile);

// Skips what is no spot light. Marks those that changed, and returns how many.
std::size_t ApplyIesProfileToSpotLights(world::World& world, std::span<const util::UUID> lights,
                                        const world::IesProfile& profile);

// Opens the file dialog.
void BeginIesProfileImport(world::World& world, world::Entity light, std::span<const world::Entity> targets);

// Takes the dialog's answer. Called in every frame, whichever page is shown: until then no other dialog can open.
void ResolvePendingIesImport(world::World& world);

}  // namespace gui
