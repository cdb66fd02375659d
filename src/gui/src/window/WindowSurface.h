#pragma once

#include <memory>

#include "cgmath/Size.h"
#include "graphics/Texture.h"
#include "graphics/sokol/Readback.h"
#include "graphics/sokol/Scoped.h"

struct GLFWwindow;

namespace gui {

// What the interface is drawn into: a picture that stays from frame to frame, can be read back at any time, and is
// copied into the window. Without a window the picture is all there is.
class WindowSurface {
 public:
  static constexpr sg_pixel_format kColorFormat = SG_PIXELFORMAT_BGRA8;
  static constexpr sg_pixel_format kDepthFormat = SG_PIXELFORMAT_NONE;

  explicit WindowSurface(GLFWwindow* window) : window_(window) {}

  // Whether there is a window that isn't minimised.
  bool IsShown() const;

  // Of the picture; empty before the first pass.
  const cgmath::Size<int>& GetSize() const { return size_; }

  void BeginPass(const sg_pass_action& action, cgmath::Size<int> size);

  // The picture as the last pass left it, its bottom row first.
  std::shared_ptr<const graphics::sokol::ImageReadback> CaptureFrame() const;

  // Shows the picture, and opens the window with the first one. Never waits for the screen.
  void Present();

 private:
  GLFWwindow* window_;
  bool is_open_ = false;
  std::shared_ptr<const graphics::Texture> texture_;
  graphics::sokol::ScopedView attachment_;
  cgmath::Size<int> size_;
};

}  // namespace gui
