#pragma once

namespace gui {

// What a scripted run takes pictures of.
struct UiCaptureOptions {};

}  // namespace gui
