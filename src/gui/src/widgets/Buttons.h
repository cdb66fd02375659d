#pragma once

#include <imgui.h>

#include "world/Forward.h"

// Each button returns whether it was clicked.
namespace gui {

bool DrawButton(const char* label, const char* tooltip, bool enabled = true, const ImVec2& size = {0, 0});

// Without a background until it is hovered.
bool DrawFlatButton(const char* label, const char* tooltip, const ImVec2& size = {0, 0});

// A square with one glyph of the icon font, as high as other controls.
bool DrawGlyphButton(const char* glyph, const char* tooltip);

// A picture of the resources as a button, for navigation and toolbar. `label` is its id and isn't shown.
bool DrawIconButton(world::World& world, const char* label, const char* icon_path, const char* tooltip, bool selected,
                    const ImVec2& size);

bool DrawResetToDefaultsButton(const char* tooltip);

// An orange bar at the foot of the last item: this is the one in use.
void UnderlineItem();

float GetButtonWidth(const char* label);

// The next item, which will be this wide, goes beside the last one if there is room, else below it.
void SameLineIfFits(float width);

}  // namespace gui
