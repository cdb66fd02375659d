#pragma once

#include <cstddef>
#include <cstdint>

namespace oidn {

// Half-float RGB pixels in memory of the caller's.
struct HalfImage {
  std::uint8_t* data = nullptr;
  int width = 0;
  int height = 0;
  std::size_t pixel_stride = 0;  // bytes
  std::size_t row_stride = 0;    // bytes

  std::uint16_t* At(int x, int y) const {
    return reinterpret_cast<std::uint16_t*>(data + y * row_stride + x * pixel_stride);
  }
};

// Removes the noise of path tracing from a linear picture of any brightness. Runs on the calling task arena. Both
// images have the same size and memory of their own.
void Denoise(const HalfImage& color, const HalfImage& output);

}  // namespace oidn
