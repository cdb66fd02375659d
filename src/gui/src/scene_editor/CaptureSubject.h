#pragma once

#include "world/Forward.h"

namespace gui {

// Context value during a scripted capture, in which nobody scrolls to what the picture is about.
struct ScrollToCaptureSubject {
  int last_frame = -1;
};

// Says that something worth a picture is drawn next. A capture has the first such thing at the top of its page.
void MarkCaptureSubject(world::World& world);

}  // namespace gui
