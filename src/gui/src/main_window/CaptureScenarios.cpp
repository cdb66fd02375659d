/*
 * Puts the main window into a known state for a scripted capture. ConfigureCaptureScenario works
 * through the same flags and context values that the menus and panels use, so the next drawing of
 * the window shows the scenario without special cases. The panel ratios are changed in the members
 * alone and not in the settings, which keeps the stored layout as it was.
 */
#include <chrono>

#include "agents/AgentConnectDialog.h"
#include "asset_manager/ImAssetManager.h"
#include "dialogs/settings/SettingsDialog.h"
#include "main_window/ImMainWindow.h"
#include "main_window/MissingFilesWindow.h"
#include "main_window/PanelRequests.h"
#include "main_window/Toggles.h"
#include "scene_editor/CaptureSubject.h"
#include "scene_editor/Sections.h"
#include "style/ImGui.h"
#include "world/app/AgentActivity.h"
#include "world/scene/LightSelection.h"

// What the main window shows for each scenario of a scripted capture.
namespace gui {
namespace {

using enum UiCaptureScenario;

// Scenarios without a section of their own, such as the overview, get the camera section.
SceneEditorSection GetSection(UiCaptureScenario scenario) {
  if (scenario == kMaterials) return SceneEditorSection::kMaterials;
  if (scenario == kLights) return SceneEditorSection::kLights;
  if (scenario == kEnvironment) return SceneEditorSection::kEnvironment;
  if (scenario == kRender) return SceneEditorSection::kRender;
  if (scenario == kPostProcessing) return SceneEditorSection::kPostProcessing;
  if (scenario == kScatter) return SceneEditorSection::kScatter;
  return SceneEditorSection::kCamera;
}

// No agent server runs during a capture.
world::AgentActivity MakeAgentActivity(bool with_call) {
  world::AgentActivity activity{.url = "http://127.0.0.1:47390/mcp", .sessions = {{"capture", "Claude"}}};
  if (with_call)
    activity.active_calls = {{"capture", "Claude", "waiting for 64 samples", 0.4f, std::chrono::steady_clock::now()}};
  return activity;
}

}  // namespace

// Sets everything for every scenario, so that nothing stays open from the one before.
void ImMainWindow::ConfigureCaptureScenario(UiCaptureScenario scenario, std::optional<asslib::AssetType> asset_type) {
  // True when the scenario is one of those listed: is(kLights, kScatter) expands to two
  // comparisons joined by "or".
  const auto is = [scenario](auto... scenarios) { return ((scenario == scenarios) || ...); };

  right_panel_ratio_ = is(kLights, kScatter) ? 0.38f : 0.3f;
  bottom_panel_ratio_ = is(kAssets) ? 0.45f : 0.3f;
  SetFlag<ShowSceneEditor>(world_, !is(kAssets, kLightOverlays, kAgent, kAgentConnect));
  SetFlag<ShowAssetManager>(world_, is(kOverview, kAssets, kSettings));
  SetFlag<ShowLightOverlays>(world_, is(kLightOverlays));
  // Replaces the section chosen before; emplace would keep a value that is already in the context.
  world_.ctx().insert_or_assign(SceneEditorSelection{GetSection(scenario)});
  world_.ctx().emplace<ScrollToCaptureSubject>();
  // The light of "light-overlays" is selected while no editor is there to take this.
  world_.ctx().erase<world::SelectLightTabRequest>();
  if (asset_type) asset_manager_->ShowTab(*asset_type);

  // Erased first because emplace leaves an existing activity alone: going from kAgent to
  // kAgentConnect would otherwise keep the active call.
  world_.ctx().erase<world::AgentActivity>();
  if (is(kAgent, kAgentConnect)) world_.ctx().emplace<world::AgentActivity>(MakeAgentActivity(is(kAgent)));
  SetFlag<ShowAgentConnectDialog>(world_, is(kAgentConnect));
  ImGui::ClearWindowSettings(kAgentConnectDialogTitle);

  // Closed even when it is wanted, so that the settings scenario starts from a newly opened
  // dialog.
  settings_dialog_->Close();
  if (is(kSettings)) settings_dialog_->Open();

  missing_files_window_->Reset();
  if (is(kMissingFiles)) missing_files_window_->Open();
}

}  // namespace gui
