// Copies images and buffers from the GPU into main memory without making a frame wait for it: a request returns a
// handle at once, which a later frame completes.
#pragma once

#include <cstddef>
#include <memory>
#include <vector>

#include "cgmath/Size.h"
#include "cgmath/Tuple.h"
#include "graphics/Texture.h"
#include "sokol_gfx.h"

namespace graphics::sokol {

struct ImageReadbackDesc {
  std::shared_ptr<const Texture> source;  // 8-bit RGBA
  int width = 0;                          // of the texture: read-backs don't scale
  int height = 0;
  bool flip_vertically = false;
};

// The rest counts once `done` is set, and nothing changes any more.
struct ImageReadback {
  cgmath::Size<int> size;
  std::vector<cgmath::Tuple4<unsigned char>> pixels;  // RGBA, in the row order of the texture unless flipped
  bool done = false;
  bool failed = false;
};

struct BufferReadback {
  std::vector<std::byte> data;
  bool done = false;
  bool failed = false;
};

std::shared_ptr<const ImageReadback> RequestImageReadback(ImageReadbackDesc desc);
std::shared_ptr<const BufferReadback> RequestBufferReadback(sg_buffer buffer, size_t size);

// Completes what the GPU has finished, then submits what was requested since the last call. Called once a frame, after
// the frame's own work was committed.
void ProcessReadbacks();

// Waits for the GPU. Afterwards every handle ever returned is done.
void FinishReadbacks();

namespace detail {

// Rearranges pixels in place.
void ConvertPixels(std::vector<cgmath::Tuple4<unsigned char>>& pixels, cgmath::Size<int> size, bool flip_vertically,
                   bool swap_red_and_blue);

}  // namespace detail
}  // namespace graphics::sokol
