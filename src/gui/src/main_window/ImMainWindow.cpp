/*
 * Builds and draws the main window of the renderer. Draw runs in a fixed order: shortcuts, menu
 * bar and toolbar, results of file dialogs, panels, debug windows and finally dialogs. Panels and
 * optional windows are shown while their flag is in the world's context, so menus, settings and
 * capture scenarios control them without calling them. The panel ratios live in members, start
 * from the settings and are written back when the user drags a splitter or resets the layout.
 */
#include "main_window/ImMainWindow.h"

#include <algorithm>
#include <utility>

#include "agents/AgentIndicator.h"
#include "asset_manager/DeletionQuestion.h"
#include "asset_manager/ImAssetManager.h"
#include "config/AppSettings.h"
#include "config/HostAppDescriptor.h"
#include "debug/EntityExplorer.h"
#include "debug/ImageExplorer.h"
#include "dialogs/AboutDialog.h"
#include "dialogs/FileDialogResults.h"
#include "dialogs/FileDialogs.h"
#include "dialogs/ImPopups.h"
#include "dialogs/ImageFileChooser.h"
#include "dialogs/animation/AnimationDialog.h"
#include "dialogs/settings/SettingsDialog.h"
#include "main_window/MissingFilesWindow.h"
#include "main_window/PanelLayout.h"
#include "main_window/PanelRequests.h"
#include "main_window/Splitters.h"
#include "main_window/Toggles.h"
#include "main_window/Toolbar.h"
#include "scene_editor/EnvironmentKinds.h"
#include "scene_editor/SceneEditor.h"
#include "scene_editor/lights/IesProfiles.h"
#include "style/DpiScale.h"
#include "style/ImGui.h"
#include "viewport/ImViewport.h"
#include "window/OpenLink.h"
#include "world/World.h"
#include "world/app/AppRequests.h"
#include "world/materials/Material.h"
#include "world/materials/MaterialRequests.h"
#include "world/scene/LightSelection.h"

namespace gui {
namespace {

// Without NoBringToFrontOnFocus, a click on a panel would raise it above the floating windows that
// overlap it.
constexpr ImGuiWindowFlags kPanelFlags = ImGuiWindowFlags_NoTitleBar | ImGuiWindowFlags_NoResize |
                                         ImGuiWindowFlags_NoMove | ImGuiWindowFlags_NoCollapse |
                                         ImGuiWindowFlags_NoBringToFrontOnFocus;

// Returns whether a scene is being imported.
bool DrawLoadingWindow(world::World& world) {
  const auto* loading = world.ctx().find<world::DisplaySceneLoaderRequest>();
  if (!loading) return false;

  constexpr ImGuiWindowFlags kFlags = ImGuiWindowFlags_NoResize | ImGuiWindowFlags_NoMove |
                                      ImGuiWindowFlags_NoCollapse | ImGuiWindowFlags_NoSavedSettings;
  // The pivot of 0.5 puts the middle of the window, not its corner, at the centre. In the size
  // below, a height of 0 lets the window fit its contents.
  ImGui::SetNextWindowPos(ImGui::GetMainViewport()->GetCenter(), ImGuiCond_Always, {0.5f, 0.5f});
  ImGui::SetNextWindowSize({480 * world.ctx().get<DpiScale>().GetScale(), 0});
  if (ImGui::Begin("Loading Scene", nullptr, kFlags)) {
    ImGui::IndeterminateProgressBar({-FLT_MIN, 0}, loading->path.ToString().c_str());
    const ImVec2 size = ImGui::GetMainViewport()->Size;
    DrawAgentIndicatorBesideWindow(world, {0, 0, size.x, size.y});
  }
  // ImGui wants End after Begin even when Begin returns false, so this stands outside the
  // condition.
  ImGui::End();
  return true;
}

// ImGui applies these values to the next window that begins, so call this directly before drawing
// the panel.
void PlaceNextWindow(const cgmath::Rectangle<float>& place) {
  ImGui::SetNextWindowPos({place.x, place.y});
  ImGui::SetNextWindowSize({place.width, place.height});
}

}  // namespace

// The context must already hold AppSettings, since the initializers read the panel ratios from it
// with get. An ImGui context must exist too, because remembered window places are cleared below.
ImMainWindow::ImMainWindow(world::World& world, std::shared_ptr<imaging::AggregateImageCache> image_cache,
                           thumbnails::ImTextureCache& textures, bool standalone)
    : world_(world),
      image_cache_(std::move(image_cache)),
      textures_(textures),
      standalone_(standalone),
      right_panel_ratio_(world.ctx().get<config::AppSettings>().layout_right_panel_ratio),
      bottom_panel_ratio_(world.ctx().get<config::AppSettings>().layout_bottom_panel_ratio),
      viewport_(std::make_unique<ImViewport>(world)),
      image_file_chooser_(std::make_unique<ImageFileChooser>()),
      missing_files_window_(std::make_unique<MissingFilesWindow>()),
      asset_manager_(std::make_unique<ImAssetManager>()),
      animation_dialog_(std::make_unique<AnimationDialog>()),
      settings_dialog_(std::make_unique<SettingsDialog>()),
      popups_(std::make_unique<ImPopups>()),
      entity_explorer_(std::make_unique<EntityExplorer>()) {
  // Selection and preview state that other parts look up in the context. The debug menu, for one,
  // reads MaterialPreviewMode with get and so relies on its being there.
  world.ctx().emplace<world::SelectedLights>();
  world.ctx().emplace<world::SelectedMaterial>();
  world.ctx().emplace<world::MaterialPreviewMode>(world::MaterialPreviewMode::kDisabled);
  // These take their places from the layout alone.
  for (const char* window : {"Debug##Default", "Render Viewport", "Scene Editor", "Asset Manager"}) {
    ImGui::ClearWindowSettings(window);
  }
  if (world.ctx().get<config::AppSettings>().layout_show_scene_editor) world.ctx().emplace<ShowSceneEditor>();
  if (world.ctx().get<config::AppSettings>().layout_show_asset_manager) world.ctx().emplace<ShowAssetManager>();
}

// A file dialog closes with the window.
ImMainWindow::~ImMainWindow() { CleanupFileDialogs(); }

// While a scene loads, nothing else runs: no shortcut, menu or dialog can act on the world before
// the import is over.
void ImMainWindow::Draw() {
  if (DrawLoadingWindow(world_)) return;

  viewport_->FinishAssetDrop();
  HandleShortcuts();
  // The answer is kept until DrawDialogs, which opens the about dialog outside the menu that asked
  // for it.
  const bool open_about = DrawMenuBar();
  // A main menu bar is one frame high in ImGui. The toolbar starts below it, and the panels below
  // both.
  const float menu_bar_height = ImGui::GetFrameHeight();
  const float toolbar_height = DrawToolbar(world_, viewport_->CanSaveResult(), menu_bar_height);
  TakeFileDialogResults(world_);
  RememberEnvironment(world_);
  ResolvePendingIesImport(world_);

  DrawPanels(menu_bar_height + toolbar_height);

  DrawWhileSet<ShowEntityExplorer>(world_, [&](bool& open) { entity_explorer_->Draw(world_, open); });
  DrawWhileSet<ShowImageExplorer>(world_, [&](bool& open) { DrawImageExplorer(world_, *image_cache_, open); });
  DrawWhileSet<ShowImGuiDemoWindow>(world_, [](bool& open) { ImGui::ShowDemoWindow(&open); });

  DrawDialogs(open_about);
  image_file_chooser_->Update(world_);
}

void ImMainWindow::DrawDialogs(bool open_about) {
  if (open_about) OpenAboutDialog();
  // The descriptor is null in standalone mode and also when the context has none, as find doesn't
  // require one.
  DrawAboutDialog(textures_, standalone_ ? nullptr : world_.ctx().find<config::HostAppDescriptor>());
  animation_dialog_->Draw(world_);
  settings_dialog_->Draw(world_);
  missing_files_window_->Draw(world_);
  if (const auto url = TakeUnopenedLink()) popups_->OpenLinkError(*url);
  DrawDeletionQuestion(world_);
  popups_->Draw();
  DrawAgentIndicatorOverDialogs(world_);
}

// Sets members, settings and flags together, so that the window changes at once and the stored
// layout agrees with it. Flags that are already set stay as they are.
void ImMainWindow::ResetLayout() {
  const config::AppSettings defaults;
  auto& settings = world_.ctx().get<config::AppSettings>();
  settings.layout_right_panel_ratio = right_panel_ratio_ = defaults.layout_right_panel_ratio;
  // No scale equals 0, so GetRightPanelRatio applies its minimum width again, as it did before the
  // user moved the splitter.
  splitter_scale_ = 0;
  settings.layout_bottom_panel_ratio = bottom_panel_ratio_ = defaults.layout_bottom_panel_ratio;
  settings.layout_show_scene_editor = settings.layout_show_asset_manager = true;
  world_.ctx().emplace<ShowSceneEditor>();
  world_.ctx().emplace<ShowAssetManager>();
}

// The scene editor opens wide enough for its labels. The user may make it narrower.
float ImMainWindow::GetRightPanelRatio(float width) const {
  constexpr float kLabelledWidth = 300;  // pixels at scale 1
  const float scale = world_.ctx().get<DpiScale>().GetScale();
  // The user's choice counts only at the scale at which it was made. The exact comparison works
  // because splitter_scale_ is a copy of the same value.
  if (splitter_scale_ == scale) return right_panel_ratio_;
  // With a ratio of 0.3, a width of 1600 and scale 1, the labels need 300 / 1600 = 0.19, so 0.3
  // stays. At scale 2 they need 600 / 1600 = 0.375, which wins. The limit of 0.5 keeps this
  // minimum from taking more than half of a narrow window.
  return std::max(right_panel_ratio_, std::min(kLabelledWidth * scale / width, 0.5f));
}

void ImMainWindow::DrawPanels(float top) {
  const auto& context = world_.ctx();
  const ImGuiViewport& screen = *ImGui::GetMainViewport();
  // The area begins below the menu bar and toolbar, whose height arrives as top. The right panel
  // gets the ratio widened for its labels, while the member keeps its own value.
  const PanelLayout layout =
      ComputePanelLayout({.area = {screen.Pos.x, screen.Pos.y + top, screen.Size.x, screen.Size.y - top},
                          .show_right_panel = context.contains<ShowSceneEditor>(),
                          .show_bottom_panel = context.contains<ShowAssetManager>(),
                          .right_panel_ratio = GetRightPanelRatio(screen.Size.x),
                          .bottom_panel_ratio = bottom_panel_ratio_,
                          .scale = world_.ctx().get<DpiScale>().GetScale()});

  if (context.contains<ShowSceneEditor>()) {
    PlaceNextWindow(layout.right_panel);
    DrawSceneEditor(world_, kPanelFlags);
  }
  PlaceNextWindow(layout.viewport);
  viewport_->Draw();
  if (context.contains<ShowAssetManager>()) {
    PlaceNextWindow(layout.bottom_panel);
    asset_manager_->Draw(world_, kPanelFlags);
  }

  // Tells the two splitters apart: dragging only the bottom one must not count as a choice of the
  // right panel's width, or the minimum for labels would stop applying.
  const float old_ratio = right_panel_ratio_;
  if (DrawSplitters(layout, right_panel_ratio_, bottom_panel_ratio_)) {
    if (right_panel_ratio_ != old_ratio) splitter_scale_ = world_.ctx().get<DpiScale>().GetScale();
    auto& settings = world_.ctx().get<config::AppSettings>();
    settings.layout_right_panel_ratio = right_panel_ratio_;
    settings.layout_bottom_panel_ratio = bottom_panel_ratio_;
  }
}

}  // namespace gui
