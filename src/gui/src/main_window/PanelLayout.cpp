/*
 * Cuts the area into viewport, panels and splitters. The right panel comes off first at full
 * height, and the bottom panel then takes its width from the viewport that is left.
 */
#include "main_window/PanelLayout.h"

#include <algorithm>
#include <cmath>

namespace gui {

PanelLayout ComputePanelLayout(const PanelLayoutInput& input) {
  const auto [x, y, width, height] = input.area;
  PanelLayout layout{.area = input.area, .viewport = input.area};
  const float thickness = std::round(kSplitterThickness * input.scale);

  if (input.show_right_panel) {
    // An area 1000 wide with ratio 0.3 at scale 1 gives a panel of 300, a splitter of 4 and a
    // viewport of 696.
    const float panel_width = std::max(width * input.right_panel_ratio, kMinPanelSize);
    layout.viewport.width = width - panel_width - thickness;
    const float splitter_x = x + layout.viewport.width;
    layout.vertical_splitter = {splitter_x, y, thickness, height};
    layout.right_panel = {splitter_x + thickness, y, panel_width, height};
  }
  if (input.show_bottom_panel) {
    const float panel_height = std::max(height * input.bottom_panel_ratio, kMinPanelSize);
    layout.viewport.height = height - panel_height - thickness;
    const float splitter_y = y + layout.viewport.height;
    // Needs the viewport's final width, so this block comes after the right panel's.
    layout.horizontal_splitter = {x, splitter_y, layout.viewport.width, thickness};
    layout.bottom_panel = {x, splitter_y + thickness, layout.viewport.width, panel_height};
  }
  return layout;
}

}  // namespace gui
