#include "main_window/ImMainWindow.h"

#include <utility>

#include "config/AppSettings.h"
#include "dialogs/FileDialogResults.h"
#include "dialogs/FileDialogs.h"
#include "dialogs/ImageFileChooser.h"
#include "main_window/MissingFilesWindow.h"
#include "main_window/PanelLayout.h"
#include "main_window/PanelRequests.h"
#include "main_window/Splitters.h"
#include "style/DpiScale.h"
#include "style/ImGui.h"
#include "viewport/ImViewport.h"
#include "world/World.h"
#include "world/app/AppRequests.h"
#include "world/materials/Material.h"
#include "world/scene/LightSelection.h"

namespace gui {
namespace {

// Returns whether a scene is being imported.
bool DrawLoadingWindow(const world::World& world) {
  const auto* loading = world.ctx().find<world::DisplaySceneLoaderRequest>();
  if (!loading) return false;

  constexpr ImGuiWindowFlags kFlags = ImGuiWindowFlags_NoResize | ImGuiWindowFlags_NoMove |
                                      ImGuiWindowFlags_NoCollapse | ImGuiWindowFlags_NoSavedSettings;
  ImGui::SetNextWindowPos(ImGui::GetMainViewport()->GetCenter(), ImGuiCond_Always, {0.5f, 0.5f});
  ImGui::SetNextWindowSize({480 * world.ctx().get<DpiScale>().GetScale(), 0});
  if (ImGui::Begin("Loading Scene", nullptr, kFlags)) {
    ImGui::IndeterminateProgressBar({-FLT_MIN, 0}, loading->path.ToString().c_str());
  }
  ImGui::End();
  return true;
}

void PlaceNextWindow(const cgmath::Rectangle<float>& place) {
  ImGui::SetNextWindowPos({place.x, place.y});
  ImGui::SetNextWindowSize({place.width, place.height});
}

}  // namespace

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
      missing_files_window_(std::make_unique<MissingFilesWindow>()) {
  world.ctx().emplace<world::SelectedLights>();
  world.ctx().emplace<world::SelectedMaterial>();
  // These take their places from the layout alone.
  for (const char* window : {"Debug##Default", "Render Viewport"}) ImGui::ClearWindowSettings(window);
}

// A file dialog closes with the window.
ImMainWindow::~ImMainWindow() { CleanupFileDialogs(); }

void ImMainWindow::Draw() {
  if (DrawLoadingWindow(world_)) return;

  HandleShortcuts();
  DrawMenuBar();
  TakeFileDialogResults(world_);

  DrawPanels();

  auto& context = world_.ctx();
  if (context.contains<ShowImGuiDemoWindow>()) {
    bool open = true;
    ImGui::ShowDemoWindow(&open);
    if (!open) context.erase<ShowImGuiDemoWindow>();
  }

  missing_files_window_->Draw(world_);
  image_file_chooser_->Update(world_);
}

void ImMainWindow::DrawPanels() {
  const auto& context = world_.ctx();
  const ImGuiViewport& screen = *ImGui::GetMainViewport();
  const float top = ImGui::GetFrameHeight();
  const PanelLayout layout =
      ComputePanelLayout({.area = {screen.Pos.x, screen.Pos.y + top, screen.Size.x, screen.Size.y - top},
                          .show_right_panel = context.contains<ShowSceneEditor>(),
                          .show_bottom_panel = context.contains<ShowAssetManager>(),
                          .right_panel_ratio = right_panel_ratio_,
                          .bottom_panel_ratio = bottom_panel_ratio_});

  PlaceNextWindow(layout.viewport);
  viewport_->Draw();

  if (DrawSplitters(layout, right_panel_ratio_, bottom_panel_ratio_)) {
    auto& settings = world_.ctx().get<config::AppSettings>();
    settings.layout_right_panel_ratio = right_panel_ratio_;
    settings.layout_bottom_panel_ratio = bottom_panel_ratio_;
  }
}

}  // namespace gui
