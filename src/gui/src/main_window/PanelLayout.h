#pragma once

#include "cgmath/Rectangle.h"

namespace gui {

struct PanelLayoutInput {
  cgmath::Rectangle<float> area;  // pixels, below menu and toolbar
  bool show_right_panel = false;
  bool show_bottom_panel = false;
  float right_panel_ratio = 0.3f;   // of the area's width
  float bottom_panel_ratio = 0.3f;  // of the area's height
  float scale = 1;                  // of the interface
};

// The right panel is as high as the area, the bottom one as wide as the viewport. What isn't shown is empty.
struct PanelLayout {
  cgmath::Rectangle<float> area;
  cgmath::Rectangle<float> viewport;
  cgmath::Rectangle<float> right_panel;
  cgmath::Rectangle<float> bottom_panel;
  cgmath::Rectangle<float> vertical_splitter;
  cgmath::Rectangle<float> horizontal_splitter;
};

constexpr float kSplitterThickness = 4;  // pixels at scale 1
constexpr float kMinPanelSize = 100;     // pixels

PanelLayout ComputePanelLayout(const PanelLayoutInput& input);

}  // namespace gui
