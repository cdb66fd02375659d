#pragma once

namespace gui {

// Context value: how large the interface is drawn.
struct DpiScale {
  float content_scale = 1;  // of the screen that the window is on
  float user_scale = 1;     // from the settings
  bool reload = false;      // set after a change of the user's scale: fonts and style follow in the next frame

  float GetScale() const { return content_scale * user_scale; }
};

}  // namespace gui
