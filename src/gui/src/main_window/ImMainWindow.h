#pragma once

#include <memory>
#include <optional>

#include "gui/UiCaptureOptions.h"
#include "thumbnails/ImTextureCache.h"
#include "world/Forward.h"

namespace imaging {
class AggregateImageCache;
}

namespace gui {

class AnimationDialog;
class EntityExplorer;
class ImageFileChooser;
class ImAssetManager;
class ImPopups;
class ImViewport;
class MissingFilesWindow;
class SettingsDialog;

// All panels, menus and dialogs of the render window. Knows the rest of the system only through the world.
class ImMainWindow {
 public:
  // `standalone` when no host application runs the renderer: then scenes are opened here.
  ImMainWindow(world::World& world, std::shared_ptr<imaging::AggregateImageCache> image_cache,
               thumbnails::ImTextureCache& textures, bool standalone);
  ~ImMainWindow();

  // Called once in each ImGui frame.
  void Draw();

  // Shows the panels and dialogs of a scenario, and the asset manager's tab of the type. Called inside a frame.
  void ConfigureCaptureScenario(UiCaptureScenario scenario, std::optional<asslib::AssetType> asset_type);

 private:
  void HandleShortcuts();
  bool DrawMenuBar();  // true when the user asks for the about dialog
  void DrawFileMenu();
  void ResetLayout();
  void DrawPanels(float top);
  float GetRightPanelRatio(float width) const;
  void DrawDialogs(bool open_about);

  world::World& world_;
  std::shared_ptr<imaging::AggregateImageCache> image_cache_;
  thumbnails::ImTextureCache& textures_;
  bool standalone_;
  float right_panel_ratio_;
  float bottom_panel_ratio_;
  float splitter_scale_ = 0;  // of the interface when the user last chose the width of the right panel
  std::unique_ptr<ImViewport> viewport_;
  std::unique_ptr<ImageFileChooser> image_file_chooser_;
  std::unique_ptr<MissingFilesWindow> missing_files_window_;
  std::unique_ptr<ImAssetManager> asset_manager_;
  std::unique_ptr<AnimationDialog> animation_dialog_;
  std::unique_ptr<SettingsDialog> settings_dialog_;
  std::unique_ptr<ImPopups> popups_;
  std::unique_ptr<EntityExplorer> entity_explorer_;
};

}  // namespace gui
