/*
 * Keeps the pixels in one block, row after row, with a border on every side, so that code may read
 * from -kBorder up to kBorder - 1 past the far edge without a check. Writing through At leaves the
 * border as it was, so RepeatEdges has to run after the last write and before a read beyond the
 * edge.
 */
#pragma once

#include <algorithm>
#include <cstddef>

#include "Kernels.h"
#include "LargePages.h"

namespace oidn {

// Pixels with a border in which those of the edge are repeated, wide enough for the window of an filter.
class Picture {
 public:
  static constexpr int kBorder = kWindow / 2;

  Picture(int width, int height)
      : width_(width),
        height_(height),
        pixels_(static_cast<std::size_t>(width + 2 * kBorder) * (height + 2 * kBorder)) {}

  int Width() const { return width_; }
  int Height() const { return height_; }

  Pixel* At(int x, int y) {
    return &pixels_[static_cast<std::size_t>(y + kBorder) * (width_ + 2 * kBorder) + x + kBorder];
  }
  const Pixel* At(int x, int y) const { return const_cast<Picture*>(this)->At(x, y); }

  void RepeatEdges() {
    for (int y = 0; y < height_; ++y) {
      std::fill_n(At(-kBorder, y), kBorder, *At(0, y));
      std::fill_n(At(width_, y), kBorder, *At(width_ - 1, y));
    }
    // The sides must be filled before this: the rows copied here are full ones, border included,
    // and bring the corners along.
    for (int y = 1; y <= kBorder; ++y) {
      std::copy_n(At(-kBorder, 0), width_ + 2 * kBorder, At(-kBorder, -y));
      std::copy_n(At(-kBorder, height_ - 1), width_ + 2 * kBorder, At(-kBorder, height_ - 1 + y));
    }
  }

 private:
  int width_, height_;
  LargeVector<Pixel> pixels_;
};

}  // namespace oidn
