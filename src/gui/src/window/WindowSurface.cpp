/*
 * Keeps the interface in a texture and copies it to the window. BeginPass makes the texture anew
 * when the size changes and starts drawing into it; once the pass has ended, CaptureFrame can read
 * it and Present shows it. Present uses OpenGL directly, so the window's context must be current.
 */
#include "window/WindowSurface.h"

#include <epoxy/gl.h>

#define GLFW_INCLUDE_NONE
#include <GLFW/glfw3.h>

#include <algorithm>
#include <utility>

#include "graphics/sokol/Texture.h"

namespace gui {

bool WindowSurface::IsShown() const { return window_ && !glfwGetWindowAttrib(window_, GLFW_ICONIFIED); }

void WindowSurface::BeginPass(const sg_pass_action& action, cgmath::Size<int> size) {
  // A new size discards the old picture, so the pass's action must not rely on loading it.
  if (size != size_) {
    texture_ = graphics::sokol::MakeTexture({.usage = {.color_attachment = true},
                                             .width = size.width,
                                             .height = size.height,
                                             .pixel_format = kColorFormat,
                                             .label = "window_frame"});
    attachment_ = graphics::sokol::ScopedView(
        sg_make_view({.color_attachment = {graphics::sokol::GetSokolImage(*texture_)}, .label = "window_frame"}));
    size_ = size;
  }
  sg_begin_pass({.action = action, .attachments = {.colors = {attachment_.Get()}}, .label = "window_frame"});
}

std::shared_ptr<const graphics::sokol::ImageReadback> WindowSurface::CaptureFrame() const {
  return graphics::sokol::RequestImageReadback({.source = texture_, .width = size_.width, .height = size_.height});
}

void WindowSurface::Present() {
  // Nothing is shown before the first pass or while the window is minimised.
  if (!texture_ || !IsShown()) return;
  // An empty window would only be black.
  if (!std::exchange(is_open_, true)) glfwShowWindow(window_);

  const sg_gl_image_info image = sg_gl_query_image_info(graphics::sokol::GetSokolImage(*texture_));
  int width = 0;
  int height = 0;
  glfwGetFramebufferSize(window_, &width, &height);
  // While the window is being resized the sizes can differ: then the top left corners meet.
  const int copied_width = std::min(width, size_.width);
  const int copied_height = std::min(height, size_.height);

  GLuint source = 0;
  glCreateFramebuffers(1, &source);
  glNamedFramebufferTexture(source, GL_COLOR_ATTACHMENT0, image.tex[image.active_slot], 0);
  // OpenGL counts rows from the bottom, so the top edges lie at the two heights. A picture 600
  // high in a window of 500 copies rows 100 to 600 onto 0 to 500. Equal extents mean that nothing
  // is scaled.
  glBlitNamedFramebuffer(source, 0, 0, size_.height - copied_height, copied_width, size_.height, 0,
                         height - copied_height, copied_width, height, GL_COLOR_BUFFER_BIT, GL_NEAREST);
  glDeleteFramebuffers(1, &source);
  glfwSwapBuffers(window_);
}

}  // namespace gui
