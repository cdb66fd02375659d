/*
 * Gives photometric profiles to spot lights, at once or after a file has been picked. An import
 * spans several frames: BeginIesProfileImport stores the ids of the lights in the context, and
 * ResolvePendingIesImport waits for the dialog's answer, loads the file and passes the profile to
 * ApplyIesProfileToSpotLights. Ids are stored rather than entities, so a light that is deleted
 * while the dialog is open is skipped.
 */
#include "scene_editor/lights/IesProfiles.h"

#include <utility>

#include "dialogs/FileDialogs.h"
#include "resources/CustomIesProfile.h"
#include "world/Find.h"
#include "world/World.h"
#include "world/scene/IesLightPreview.h"

namespace gui {

bool SelectIesProfile(world::SpotLight& light, const world::IesProfile& profile) {
  // Both parts count: a cone light that still keeps this very profile is switched to IES and
  // reported as changed.
  if (light.distribution == world::SpotLightDistribution::kIES && light.ies_profile == profile) return false;
  light.distribution = world::SpotLightDistribution::kIES;
  light.ies_profile = profile;
  return true;
}

std::size_t ApplyIesProfileToSpotLights(world::World& world, std::span<const util::UUID> lights,
                                        const world::IesProfile& profile) {
  std::size_t changed = 0;
  for (const util::UUID id : lights) {
    const auto entity = world::FindWith<world::Light>(world, id);
    auto* spot = entity ? std::get_if<world::SpotLight>(&entity->Get<world::Light>().data) : nullptr;
    if (!spot || !SelectIesProfile(*spot, profile)) continue;
    entity->MarkDirty();
    ++changed;
  }
  return changed;
}

void BeginIesProfileImport(world::World& world, world::Entity light, std::span<const world::Entity> targets) {
  // The answer of a dialog that is open belongs to the lights that it was opened for.
  if (!OpenDialog(DialogType::kOpenIesProfile)) return;
  auto& state = world.ctx().emplace<IesLightEditorState>();
  state.pending_import = {light.Get<util::UUID>(), {}};
  for (const world::Entity target : targets) state.pending_import->targets.push_back(target.Get<util::UUID>());
  state.import_errors.erase(light.Get<util::UUID>());
}

void ResolvePendingIesImport(world::World& world) {
  auto* state = world.ctx().find<IesLightEditorState>();
  if (!state || !state->pending_import) return;
  const DialogResult answer = DrawDialog(DialogType::kOpenIesProfile);
  if (answer.state == DialogState::kPending || answer.state == DialogState::kBusy) return;
  // Emptied before the answer is judged, so that a cancelled or failed import ends here too and is
  // not resolved again in the next frame.
  const IesLightEditorState::PendingImport pending = *std::exchange(state->pending_import, std::nullopt);
  if (answer.state != DialogState::kOk) return;

  const resources::CustomIesProfile loaded = resources::LoadCustomIesProfile(answer.paths.front());
  if (!loaded.profile) {
    // Filed under the displayed light alone, although the import was meant for all targets.
    state->import_errors.insert_or_assign(pending.light, loaded.status.message);
    return;
  }
  ApplyIesProfileToSpotLights(world, pending.targets, *loaded.profile);
  state->import_errors.erase(pending.light);
  if (const auto light = world::FindWith<world::Light>(world, pending.light)) world::RequestIesLightPreview(*light);
}

}  // namespace gui
