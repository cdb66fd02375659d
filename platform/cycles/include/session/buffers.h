#pragma once

namespace ccl {

// The size of the picture in pixels.
struct BufferParams {
  int width = 0;
  int height = 0;
  int full_width = 0;
  int full_height = 0;

  // The part of the buffer that is shown. The whole of it in this library.
  int window_x = 0;
  int window_y = 0;
  int window_width = 0;
  int window_height = 0;
};

}  // namespace ccl
