#pragma once

#include "cgmath/Size.h"

namespace gui {

// What a scripted run takes pictures of.
struct UiCaptureOptions {
  cgmath::Size<int> window_size{1400, 800};  // pixels
};

}  // namespace gui
