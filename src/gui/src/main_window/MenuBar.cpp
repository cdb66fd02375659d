/*
 * Draws the menu bar of the main window and handles its keyboard shortcuts. ImMainWindow::Draw
 * calls HandleShortcuts first and DrawMenuBar next, and the requests and flags they leave in the
 * world's context are picked up elsewhere. The shortcut texts beside menu items are labels that
 * ImGui doesn't act on, so a changed key needs a change both in the item and in HandleShortcuts.
 * Dialogs that belong to the window are opened through its members.
 */
#include "asset_manager/AssetGrid.h"
#include "asset_manager/DeletionQuestion.h"
#include "assetlibrary/AssetRequests.h"
#include "assetlibrary/AssetSelection.h"
#include "config/AppGlobals.h"
#include "dialogs/FileDialogs.h"
#include "dialogs/animation/AnimationDialog.h"
#include "dialogs/settings/SettingsDialog.h"
#include "main_window/ImMainWindow.h"
#include "main_window/MissingFilesWindow.h"
#include "main_window/PanelRequests.h"
#include "main_window/Toggles.h"
#include "style/ImGui.h"
#include "viewport/ImViewport.h"
#include "window/OpenLink.h"
#include "world/World.h"
#include "world/app/AppRequests.h"
#include "world/app/UiAutomation.h"
#include "world/app/ViewportCamera.h"
#include "world/materials/Material.h"
#include "world/materials/MaterialRequests.h"
#include "world/rendering/Picking.h"
#include "world/rendering/RenderRequests.h"
#include "world/sketchup/SketchUpMaterial.h"

// What the user does through menus and shortcuts. Nothing is done here: each item posts a request or sets a flag.
namespace gui {
namespace {

using world::PickMode;

// An item that is checked while the flag is in the context.
template <class Flag>
void DrawFlagItem(world::World& world, const char* label) {
  // The check mark is read from the context in each frame, so it is also right when something
  // other than this menu changed the flag.
  if (ImGui::MenuItem(label, nullptr, world.ctx().contains<Flag>())) ToggleFlag<Flag>(world);
}

void DrawPickItems(world::World& world) {
  struct Item {
    const char* label;
    const char* shortcut;
    PickMode mode;
  };
  constexpr Item kItems[] = {
      {"Material Pick", "Ctrl+M", PickMode::Material},
      {"Camera Focus Pick", "Ctrl+F", PickMode::Dof},
      {"Info Pick", "Ctrl+I", PickMode::Info},
      {"Near Clip Depth Pick", "Ctrl+J", PickMode::NearClip},
  };
  // The mode must already be in the context, as get doesn't create it. One value holds it, so at
  // most one of the items is checked.
  const auto current = world.ctx().get<PickMode>();
  for (const Item& item : kItems) {
    if (ImGui::MenuItem(item.label, item.shortcut, current == item.mode)) TogglePickMode(world, item.mode);
  }
}

void DrawOpenItems(world::World& world) {
  // A script could not answer the dialog.
  const bool enabled = !world.ctx().get<world::UiAutomation>().applying_input;
  const util::Path sample = config::AppGlobals::GetSampleScenePath();
  // The MenuItem call comes last because it draws the item: when an earlier condition fails, the
  // item doesn't appear at all, while enabled merely greys it out.
  if (config::AppGlobals::IsInternalBuild() && !sample.IsEmpty() && ImGui::MenuItem("Bunny", nullptr, false, enabled)) {
    world.ctx().emplace<world::SceneImportRequest>(sample);
  }
  if (ImGui::MenuItem("Open\u2026", nullptr, false, enabled)) OpenDialog(DialogType::kImportScene);
  ImGui::Separator();
}

void ReloadSketchUpMaterials(world::World& world) {
  // Takes only entities with both components, so materials that don't come from SketchUp are left
  // alone. With emplace_or_replace a second click is harmless while the first request still waits.
  for (const entt::entity id : world.view<const world::Material, const world::SketchUpMaterial>()) {
    world.emplace_or_replace<world::ReloadSketchUpMaterial>(id);
  }
}

void DrawToolsMenu(world::World& world) {
  // ImGui wants EndMenu only after a BeginMenu that returned true, hence the early return here and
  // in the other menus.
  if (!ImGui::BeginMenu("Tools")) return;
  if (ImGui::BeginMenu("Zoom")) {
    // A request is a value in the context, and emplace keeps one that is already there, so
    // repeated clicks before it is handled don't add up.
    if (ImGui::MenuItem("Zoom In", "Ctrl+=")) world.ctx().emplace<world::ViewportZoomInRequest>();
    if (ImGui::MenuItem("Zoom Out", "Ctrl+-")) world.ctx().emplace<world::ViewportZoomOutRequest>();
    if (ImGui::MenuItem("Zoom to Fit", "Ctrl+0")) world.ctx().emplace<world::ViewportZoomToFitRequest>();
    ImGui::EndMenu();
  }
  ImGui::Separator();
  DrawFlagItem<ShowLightOverlays>(world, "Show Light Overlays");
  ImGui::Separator();
  DrawPickItems(world);
  ImGui::Separator();
  if (ImGui::MenuItem("Connect AI Agent...")) world.ctx().emplace<ShowAgentConnectDialog>();
  ImGui::Separator();
  if (ImGui::MenuItem("Reload All Materials from SketchUp")) ReloadSketchUpMaterials(world);
  ImGui::EndMenu();
}

void DrawDebugMenu(world::World& world) {
  if (!ImGui::BeginMenu("Debug")) return;
  DrawFlagItem<ShowViewportDebugWindow>(world, "Viewport Debug Window");
  DrawFlagItem<ShowEntityExplorer>(world, "Entity Explorer");
  DrawFlagItem<ShowImageExplorer>(world, "Image Cache Explorer");
  DrawFlagItem<ShowImGuiDemoWindow>(world, "ImGui Demo");
  ImGui::Separator();
  // A reference, so that the assignment below changes the mode in the context and not a copy.
  auto& previews = world.ctx().get<world::MaterialPreviewMode>();
  const bool enabled = previews == world::MaterialPreviewMode::kEnabled;
  if (ImGui::MenuItem("Enable Material Previews", nullptr, enabled)) {
    previews = enabled ? world::MaterialPreviewMode::kDisabled : world::MaterialPreviewMode::kEnabled;
  }
  DrawFlagItem<ShowEntityDebugInfo>(world, "Display Entity Debug Info");
  ImGui::Separator();
  if (ImGui::MenuItem("Dump Shader Graphs")) {
    world.ctx().emplace<world::DumpShaderGraphsInDotFormatRequest>(config::AppGlobals::GetShaderGraphDotFileDir());
  }
  ImGui::EndMenu();
}

void DrawAssetsMenu(world::World& world, MissingFilesWindow& missing_files_window) {
  if (!ImGui::BeginMenu("Assets")) return;
  auto& context = world.ctx();
  const auto* selection = context.find<asslib::MaterialSelection>();
  const auto draw_selection_item = [&](const char* label) {
    // Greyed out both when no selection exists in the context and when it is empty.
    return ImGui::MenuItem(label, nullptr, false, selection && !selection->assets.empty());
  };

  if (ImGui::MenuItem("Reload Assets")) context.emplace<asslib::ReloadAssetLibraryRequest>();
  if (ImGui::MenuItem("Missing Files...")) missing_files_window.Open();
  ImGui::Separator();
  if (ImGui::MenuItem("Import Materials\u2026")) OpenDialog(DialogType::kOpenMaterialPacks);
  if (draw_selection_item("Export Selected Materials\u2026")) OpenDialog(DialogType::kSaveMaterialPack);
  ImGui::Separator();
  if (draw_selection_item("Favorite Selected Materials")) context.emplace<asslib::FavoriteSelectedMaterialsRequest>();
  // Deletion works on this set, while the two items above depend on the whole selection. It can
  // thus be disabled while they are enabled.
  const asslib::AssetSet in_grid = GetSelectionInGrid(world);
  if (ImGui::MenuItem("Delete Selected Materials", nullptr, false, !in_grid.empty())) {
    // Nothing is deleted yet: the main window draws the question later in the frame with its other
    // dialogs.
    AskToDeleteMaterials(world, in_grid);
  }
  ImGui::EndMenu();
}

// Returns whether the user asks for the about dialog.
bool DrawHelpMenu() {
  if (!ImGui::BeginMenu("Help")) return false;
  if (ImGui::MenuItem("Open Documentation\u2026")) OpenLink(config::AppGlobals::GetDocumentationUrl());
  if (ImGui::MenuItem("Get Help\u2026")) OpenLink(config::AppGlobals::GetGettingHelpUrl());
  ImGui::Separator();
  // Kept in a variable because EndMenu has to run before the function returns.
  const bool about = ImGui::MenuItem("About Lumentide\u2026");
  ImGui::EndMenu();
  return about;
}

}  // namespace

// Runs before the menu bar is drawn and not at all while a scene is loading, since Draw returns
// earlier then. The chain stops at the first match, so when two keys are pressed in one frame, the
// one tested first wins.
void ImMainWindow::HandleShortcuts() {
  using world::input::Key;

  auto& context = world_.ctx();
  const auto is_pressed = [](Key key) { return ImGui::IsKeyChordPressed(ImGuiKeyModFlags_Ctrl, key); };
  // One a frame.
  if (is_pressed(Key::kEqual)) {
    context.emplace<world::ViewportZoomInRequest>();
  } else if (is_pressed(Key::kMinus)) {
    context.emplace<world::ViewportZoomOutRequest>();
  } else if (is_pressed(Key::k0)) {
    context.emplace<world::ViewportZoomToFitRequest>();
  } else if (is_pressed(Key::kS)) {
    OpenSaveRenderDialog(true);
  } else if (is_pressed(Key::kComma)) {
    settings_dialog_->Open();
  } else if (is_pressed(Key::kJ)) {
    TogglePickMode(world_, PickMode::NearClip);
  } else if (is_pressed(Key::kI)) {
    TogglePickMode(world_, PickMode::Info);
  } else if (is_pressed(Key::kF)) {
    TogglePickMode(world_, PickMode::Dof);
  } else if (is_pressed(Key::kM)) {
    TogglePickMode(world_, PickMode::Material);
  }
}

void ImMainWindow::DrawFileMenu() {
  if (!ImGui::BeginMenu("File")) return;
  // With a host application the scene comes from there, so the items for opening one are left out.
  if (standalone_) DrawOpenItems(world_);
  // Greyed out until the viewport has a result to save. The shortcut text is only shown here;
  // HandleShortcuts reacts to the key.
  if (ImGui::MenuItem("Save...", "Ctrl+S", false, viewport_->CanSaveResult())) OpenSaveRenderDialog(true);
  if (ImGui::MenuItem("Render Animation...")) animation_dialog_->Open();
  ImGui::Separator();
  if (ImGui::MenuItem("Settings...", "Ctrl+,")) settings_dialog_->Open();
  ImGui::Separator();
  if (ImGui::MenuItem("Reset Window Layout")) ResetLayout();
  ImGui::EndMenu();
}

bool ImMainWindow::DrawMenuBar() {
  // As with menus, EndMainMenuBar may only follow a successful begin.
  if (!ImGui::BeginMainMenuBar()) return false;
  DrawFileMenu();
  DrawToolsMenu(world_);
  // Ordinary builds have no Debug menu, so its flags can't be switched from the menu bar there.
  if (config::AppGlobals::IsInternalBuild()) DrawDebugMenu(world_);
  DrawAssetsMenu(world_, *missing_files_window_);
  const bool about = DrawHelpMenu();
  ImGui::EndMainMenuBar();
  return about;
}

}  // namespace gui
