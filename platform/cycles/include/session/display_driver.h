#pragma once

#include "util/types.h"

namespace ccl {

// Takes the pictures of a session. For each one: update_begin, map_texture_buffer, all pixels, unmap_texture_buffer,
// update_end. Pixels are linear, colour multiplied by alpha, the bottom row first.
class DisplayDriver {
 public:
  struct Params {
    struct Size {
      int x = 0, y = 0;
      friend bool operator==(const Size&, const Size&) = default;
    };
    Size size;  // of the whole buffer
  };

  struct GraphicsInterop {};

  virtual ~DisplayDriver() = default;

  // A reset goes on with the same display.
  virtual void next_tile_begin() = 0;

  // Width and height are those of the picture that follows. It always fills the buffer: quick first pictures are scaled
  // up.
  virtual bool update_begin(const Params& params, int width, int height) = 0;
  virtual void update_end() = 0;
  virtual void flush() {}

  virtual half4* map_texture_buffer() = 0;
  virtual void unmap_texture_buffer() = 0;

  virtual GraphicsInterop graphics_interop_get() { return {}; }
  virtual void graphics_interop_activate() {}
  virtual void graphics_interop_deactivate() {}

  virtual void zero() = 0;
  virtual void draw(const Params& params) = 0;
};

}  // namespace ccl
