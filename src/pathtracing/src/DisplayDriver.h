#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "cgmath/Size.h"
#include "imaging/Image.h"
#include "session/display_driver.h"

namespace engine {

// Takes the pixels of the render library and gives every finished frame away as an image of its own.
class DisplayDriver final : public ccl::DisplayDriver {
 public:
  // Receives the frame, always of the full buffer size, and the size that was rendered. Called on threads of the
  // library.
  using FrameCallback =
      std::function<void(std::shared_ptr<const imaging::Image<unsigned short>> frame, cgmath::Size<int> render_size)>;

  explicit DisplayDriver(FrameCallback on_frame);

  void next_tile_begin() override {}
  bool update_begin(const Params& params, int width, int height) override;
  void update_end() override;
  // The lock is held between these two.
  ccl::half4* map_texture_buffer() override;
  void unmap_texture_buffer() override;
  void zero() override;
  void draw(const Params&) override {}

 private:
  const FrameCallback on_frame_;

  std::mutex mutex_;
  std::vector<std::uint8_t> buffer_;
  cgmath::Size<int> buffer_size_;
  cgmath::Size<int> render_size_;
};

}  // namespace engine
