#pragma once

#include "world/Forward.h"

namespace gui {

// Buttons at the places of the lights in the picture, which select them. Only while ShowLightOverlays is set.
void DrawLightButtons(world::World& world);

}  // namespace gui
