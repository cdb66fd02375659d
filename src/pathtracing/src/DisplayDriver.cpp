/*
 * Keeps one buffer that the render library writes into through map and unmap, and passes a copy of
 * it to the callback at each update_end. update_begin must come first, as it allocates the buffer
 * and notes the size being rendered.
 */
#include "DisplayDriver.h"

#include <algorithm>
#include <utility>

namespace engine {

DisplayDriver::DisplayDriver(FrameCallback on_frame) : on_frame_(std::move(on_frame)) {}

bool DisplayDriver::update_begin(const Params& params, int width, int height) {
  std::lock_guard lock(mutex_);
  const cgmath::Size<int> size{params.size.x, params.size.y};
  // Only the full size decides about a new buffer; a change of the rendered width and height alone
  // keeps it.
  if (buffer_.empty() || buffer_size_ != size) {
    // A vector that is filled anew would keep the room of the largest picture.
    buffer_ = std::vector<std::uint8_t>(static_cast<std::size_t>(size.width) * size.height * sizeof(ccl::half4));
    buffer_size_ = size;
  }
  render_size_ = {width, height};
  return true;
}

void DisplayDriver::update_end() {
  std::unique_lock lock(mutex_);
  // Copied under the lock, because the library writes into the buffer again. The callback runs
  // after the unlock, so it doesn't hold up the writers.
  auto pixels = std::make_shared<std::vector<std::uint8_t>>(buffer_);
  const cgmath::Size<int> buffer_size = buffer_size_;
  const cgmath::Size<int> render_size = render_size_;
  lock.unlock();

  const std::size_t stride = buffer_size.width * sizeof(ccl::half4);
  on_frame_(std::make_shared<imaging::Image<unsigned short>>(std::move(pixels), buffer_size, stride,
                                                             imaging::PixelFormat::Channels::kRGBA),
            render_size);
}

ccl::half4* DisplayDriver::map_texture_buffer() {
  // No guard, since the lock has to outlast this call. The same thread must unmap, and must not
  // call the other locking methods before that.
  mutex_.lock();
  return reinterpret_cast<ccl::half4*>(buffer_.data());
}

void DisplayDriver::unmap_texture_buffer() { mutex_.unlock(); }

void DisplayDriver::zero() {
  std::lock_guard lock(mutex_);
  std::ranges::fill(buffer_, std::uint8_t{0});
}

}  // namespace engine
