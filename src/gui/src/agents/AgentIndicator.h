#pragma once

#include "cgmath/Rectangle.h"
#include "world/Forward.h"

namespace gui {

// A badge in the top right corner of the viewport that says what agents do, and its popup, in which the user stops or
// allows them. Returns how much of the viewport's height it takes.
float DrawAgentIndicator(world::World& world, const cgmath::Rectangle<float>& viewport);

// The same as a part of the current window, which may be elsewhere.
void DrawAgentIndicatorBesideWindow(world::World& world, const cgmath::Rectangle<float>& viewport);

// The same while a modal dialog is open, so that an agent can be stopped then, too. Called after all dialogs.
void DrawAgentIndicatorOverDialogs(world::World& world);

}  // namespace gui
