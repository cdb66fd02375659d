#include "main_window/PanelLayout.h"

#include <algorithm>

namespace gui {

PanelLayout ComputePanelLayout(const PanelLayoutInput& input) {
  const auto [x, y, width, height] = input.area;
  PanelLayout layout{.area = input.area, .viewport = input.area};

  if (input.show_right_panel) {
    const float panel_width = std::max(width * input.right_panel_ratio, kMinPanelSize);
    layout.viewport.width = width - panel_width - kSplitterThickness;
    const float splitter_x = x + layout.viewport.width;
    layout.vertical_splitter = {splitter_x, y, kSplitterThickness, height};
    layout.right_panel = {splitter_x + kSplitterThickness, y, panel_width, height};
  }
  if (input.show_bottom_panel) {
    const float panel_height = std::max(height * input.bottom_panel_ratio, kMinPanelSize);
    layout.viewport.height = height - panel_height - kSplitterThickness;
    const float splitter_y = y + layout.viewport.height;
    layout.horizontal_splitter = {x, splitter_y, layout.viewport.width, kSplitterThickness};
    layout.bottom_panel = {x, splitter_y + kSplitterThickness, layout.viewport.width, panel_height};
  }
  return layout;
}

}  // namespace gui
