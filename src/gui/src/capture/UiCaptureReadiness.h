#pragma once

#include <optional>
#include <string>

#include "capture/UiCaptureSession.h"
#include "world/Forward.h"

namespace gui {

// The first thing that the session's current target still waits for, as the manifest says it.
std::optional<std::string> FindUiCaptureObstacle(const world::World& world, const UiCaptureSession& session);

}  // namespace gui
