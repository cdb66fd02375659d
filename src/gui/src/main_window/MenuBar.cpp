#include "config/AppGlobals.h"
#include "dialogs/FileDialogs.h"
#include "main_window/ImMainWindow.h"
#include "main_window/MissingFilesWindow.h"
#include "main_window/PanelRequests.h"
#include "style/ImGui.h"
#include "viewport/ImViewport.h"
#include "window/OpenLink.h"
#include "world/World.h"
#include "world/app/UiAutomation.h"
#include "world/app/ViewportCamera.h"
#include "world/rendering/Picking.h"
#include "world/rendering/RenderRequests.h"

// What the user does through menus and shortcuts. Nothing is done here: each item posts a request or sets a flag.
namespace gui {
namespace {

using world::PickMode;

void TogglePickMode(world::World& world, PickMode mode) {
  auto& current = world.ctx().get<PickMode>();
  current = current == mode ? PickMode::None : mode;
}

// An item that is checked while the flag is in the context.
template <class Flag>
void DrawFlagItem(world::World& world, const char* label) {
  auto& context = world.ctx();
  if (!ImGui::MenuItem(label, nullptr, context.contains<Flag>())) return;
  if (!context.erase<Flag>()) context.emplace<Flag>();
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
  const auto current = world.ctx().get<PickMode>();
  for (const Item& item : kItems) {
    if (ImGui::MenuItem(item.label, item.shortcut, current == item.mode)) TogglePickMode(world, item.mode);
  }
}

void DrawFileMenu(const world::World& world, bool standalone, bool can_save) {
  if (!ImGui::BeginMenu("File")) return;
  if (standalone) {
    // A script could not answer the dialog.
    const bool scripted = world.ctx().get<world::UiAutomation>().applying_input;
    if (ImGui::MenuItem("Open\u2026", nullptr, false, !scripted)) OpenDialog(DialogType::kImportScene);
    ImGui::Separator();
  }
  if (ImGui::MenuItem("Save...", "Ctrl+S", false, can_save)) OpenSaveRenderDialog(true);
  ImGui::EndMenu();
}

void DrawToolsMenu(world::World& world) {
  if (!ImGui::BeginMenu("Tools")) return;
  if (ImGui::BeginMenu("Zoom")) {
    if (ImGui::MenuItem("Zoom In", "Ctrl+=")) world.ctx().emplace<world::ViewportZoomInRequest>();
    if (ImGui::MenuItem("Zoom Out", "Ctrl+-")) world.ctx().emplace<world::ViewportZoomOutRequest>();
    if (ImGui::MenuItem("Zoom to Fit", "Ctrl+0")) world.ctx().emplace<world::ViewportZoomToFitRequest>();
    ImGui::EndMenu();
  }
  ImGui::Separator();
  DrawFlagItem<ShowLightOverlays>(world, "Show Light Overlays");
  ImGui::Separator();
  DrawPickItems(world);
  ImGui::EndMenu();
}

void DrawDebugMenu(world::World& world) {
  if (!ImGui::BeginMenu("Debug")) return;
  DrawFlagItem<ShowViewportDebugWindow>(world, "Viewport Debug Window");
  DrawFlagItem<ShowImGuiDemoWindow>(world, "ImGui Demo");
  ImGui::Separator();
  if (ImGui::MenuItem("Dump Shader Graphs")) {
    world.ctx().emplace<world::DumpShaderGraphsInDotFormatRequest>(config::AppGlobals::GetShaderGraphDotFileDir());
  }
  ImGui::EndMenu();
}

void DrawAssetsMenu(MissingFilesWindow& missing_files_window) {
  if (!ImGui::BeginMenu("Assets")) return;
  if (ImGui::MenuItem("Missing Files...")) missing_files_window.Open();
  ImGui::EndMenu();
}

void DrawHelpMenu() {
  if (!ImGui::BeginMenu("Help")) return;
  if (ImGui::MenuItem("Open Documentation\u2026")) OpenLink(config::AppGlobals::GetDocumentationUrl());
  if (ImGui::MenuItem("Get Help\u2026")) OpenLink(config::AppGlobals::GetGettingHelpUrl());
  ImGui::EndMenu();
}

}  // namespace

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

void ImMainWindow::DrawMenuBar() {
  if (!ImGui::BeginMainMenuBar()) return;
  DrawFileMenu(world_, standalone_, viewport_->CanSaveResult());
  DrawToolsMenu(world_);
  if (config::AppGlobals::IsInternalBuild()) DrawDebugMenu(world_);
  DrawAssetsMenu(*missing_files_window_);
  DrawHelpMenu();
  ImGui::EndMainMenuBar();
}

}  // namespace gui
