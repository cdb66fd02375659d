#pragma once

#include <optional>

#include "config/AppSettings.h"
#include "dialogs/settings/ScaleSlider.h"
#include "world/Forward.h"

namespace gui {

// "Lumentide Settings". Edits a copy of the settings; only the scale of the interface shows before they are saved.
class SettingsDialog {
 public:
  // With the next Draw, unless a popup is open then.
  void Open() { open_requested_ = true; }
  // Leaves the scale as it is.
  void Close();

  // Called in each frame.
  void Draw(world::World& world);

 private:
  void DrawGeneral(world::World& world);

  bool open_requested_ = false;
  std::optional<config::AppSettings> edited_;  // while it is open
  ScaleSlider scale_slider_;
};

}  // namespace gui
