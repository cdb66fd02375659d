#pragma once

#include <cstdint>

namespace gui {

// Context value: how the drawing of the main window goes.
struct FrameStats {
  std::uint64_t frame_count = 0;
  float last_draw_ms = 0;
};

}  // namespace gui
