#pragma once

#include "cgmath/Vector.h"

namespace gui {

// Component: where a light is in the picture, in pixels of the window. Absent while it isn't seen.
struct LightScreenPosition {
  cgmath::Point2f position;
};

}  // namespace gui
