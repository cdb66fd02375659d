#pragma once

#include "capture/UiCaptureSession.h"
#include "world/Forward.h"

namespace gui {

class ImMainWindow;

// Puts world and window into the state that the session's current target shows. Called in each frame: later calls catch
// up on what wasn't possible at first. What it adds to the scene stays there.
void PrepareUiCaptureTarget(world::World& world, UiCaptureSession& session, ImMainWindow& main_window);

}  // namespace gui
