#pragma once

#include <algorithm>

#include "gui/ScaleRange.h"

namespace gui {

// A stored scale may be anything.
inline float GetUsableScale(float scale) { return scale >= kSmallestScale && scale <= kLargestScale ? scale : 1; }

// Context value: how large the interface is drawn.
struct DpiScale {
  float content_scale = 1;  // of the screen that the window is on
  float user_scale = 1;     // from the settings
  bool reload = false;      // set after a change of the user's scale: fonts and style follow in the next frame
  bool preview = false;     // the user is still choosing, so the fonts are only stretched

  float GetScale() const { return std::min(content_scale * user_scale, kLargestScale); }
};

}  // namespace gui
