#pragma once

#include "gui/ImTextureCache.h"

namespace gui {

// What is shown instead of the main window while a model loads.
class ImSplashScreen {
 public:
  // The number chooses one of the loading messages.
  void Draw(ImTextureCache& textures, int message);
};

}  // namespace gui
