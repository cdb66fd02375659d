#include "gui/ImMainWindow.h"

#include <utility>

#include "dialogs/FileDialogResults.h"
#include "dialogs/ImageFileChooser.h"
#include "gui/DpiScale.h"
#include "gui/FileDialogs.h"
#include "gui/ImGui.h"
#include "gui/PanelRequests.h"
#include "viewport/ImViewport.h"
#include "world/AppRequests.h"
#include "world/LightSelection.h"
#include "world/Material.h"
#include "world/World.h"

namespace gui {
namespace {

// Returns whether a scene is being imported.
bool DrawLoadingWindow(const world::World& world) {
  const auto* loading = world.ctx().find<world::DisplaySceneLoaderRequest>();
  if (!loading) return false;

  const ImGuiViewport& area = *ImGui::GetMainViewport();
  const float width = 480 * world.ctx().get<DpiScale>().GetScale();
  ImGui::SetNextWindowPos(area.GetCenter(), ImGuiCond_FirstUseEver, {0.5f, 0.5f});
  ImGui::SetNextWindowSize({width, 0}, ImGuiCond_FirstUseEver);
  if (ImGui::Begin("Loading Scene")) {
    ImGui::IndeterminateProgressBar({-FLT_MIN, 0}, loading->path.ToString().c_str());
  }
  ImGui::End();
  return true;
}

}  // namespace

ImMainWindow::ImMainWindow(world::World& world, std::shared_ptr<imaging::AggregateImageCache> image_cache,
                           ImTextureCache& textures, bool standalone)
    : world_(world),
      image_cache_(std::move(image_cache)),
      textures_(textures),
      standalone_(standalone),
      viewport_(std::make_unique<ImViewport>(world)),
      image_file_chooser_(std::make_unique<ImageFileChooser>()) {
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

  const ImGuiViewport& area = *ImGui::GetMainViewport();
  const float top = ImGui::GetFrameHeight();
  ImGui::SetNextWindowPos({area.Pos.x, area.Pos.y + top});
  ImGui::SetNextWindowSize({area.Size.x, area.Size.y - top});
  viewport_->Draw();

  auto& context = world_.ctx();
  if (context.contains<ShowImGuiDemoWindow>()) {
    bool open = true;
    ImGui::ShowDemoWindow(&open);
    if (!open) context.erase<ShowImGuiDemoWindow>();
  }

  image_file_chooser_->Update(world_);
}

}  // namespace gui
