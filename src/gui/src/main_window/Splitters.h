#pragma once

#include "main_window/PanelLayout.h"

namespace gui {

// Lets the user drag the borders between the panels, which changes the ratios. True when one of them changed.
bool DrawSplitters(const PanelLayout& layout, float& right_panel_ratio, float& bottom_panel_ratio);

}  // namespace gui
