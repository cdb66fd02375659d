#pragma once

#include "world/Forward.h"

namespace gui {

// What is shown instead of the main window while a model loads.
class ImSplashScreen {
 public:
  // The number chooses one of the loading messages.
  void Draw(world::World& world, int message);
};

}  // namespace gui
