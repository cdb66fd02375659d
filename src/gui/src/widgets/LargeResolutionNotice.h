#pragma once

#include "cgmath/Size.h"

namespace gui {

// Says how much memory a picture needs that is larger than 8K, and nothing of a smaller one.
void DrawLargeResolutionNotice(const cgmath::Size<int>& size);

}  // namespace gui
