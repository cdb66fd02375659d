#pragma once

#include <imgui.h>

#include "world/Forward.h"

namespace gui {

// The window "Scene Editor": a column of icons, and beside it the page of the section that is chosen.
void DrawSceneEditor(world::World& world, ImGuiWindowFlags flags);

}  // namespace gui
