#include "window/Window.h"

#define GLFW_INCLUDE_NONE
#include <GLFW/glfw3.h>
#include <spdlog/spdlog.h>

#include <cmath>

#include "graphics/sokol/Device.h"
#include "graphics/sokol/Readback.h"

namespace gui {

Window::Window(cgmath::Size<int> size, const std::string& title) {
  glfwSetErrorCallback(
      [](int code, const char* description) { spdlog::error("GLFW error: {}: {}", code, description); });
  if (!glfwInit()) return;

  glfwWindowHint(GLFW_CONTEXT_VERSION_MAJOR, 4);
  glfwWindowHint(GLFW_CONTEXT_VERSION_MINOR, 5);
  glfwWindowHint(GLFW_OPENGL_PROFILE, GLFW_OPENGL_CORE_PROFILE);
  handle_ = glfwCreateWindow(size.width, size.height, title.c_str(), nullptr, nullptr);
  if (!handle_) {
    spdlog::error("Failed to create GLFW window.");
    return;
  }
  const auto scaled = [unit = GetUnit()](int length) { return static_cast<int>(static_cast<float>(length) * unit); };
  glfwSetWindowSizeLimits(handle_, scaled(1024), scaled(800), scaled(8000), scaled(6000));

  glfwMakeContextCurrent(handle_);
  // The frames have a clock of their own, and a host's main loop must not wait for the screen.
  glfwSwapInterval(0);
  valid_ = graphics::sokol::StartDevice();
  if (!valid_) spdlog::critical("Failed to initialize Sokol GFX.");
}

Window::~Window() {
  if (valid_) {
    graphics::sokol::FinishReadbacks();
    sg_shutdown();
  }
  if (handle_) glfwDestroyWindow(handle_);
  glfwTerminate();
}

bool Window::ShouldClose() const { return glfwWindowShouldClose(handle_) != 0; }

// Some systems measure windows in pixels, others in units that grow with the scale of the screen.
float Window::GetUnit() const {
  int width = 0;
  int framebuffer_width = 0;
  float content_scale = 1;
  glfwGetWindowSize(handle_, &width, nullptr);
  glfwGetFramebufferSize(handle_, &framebuffer_width, nullptr);
  glfwGetWindowContentScale(handle_, &content_scale, nullptr);
  if (framebuffer_width < 1) return 1;
  return content_scale * static_cast<float>(width) / static_cast<float>(framebuffer_width);
}

Window::State Window::GetState() const {
  int width = 0;
  int height = 0;
  glfwGetWindowSize(handle_, &width, &height);
  const float unit = GetUnit();
  return {.size = {static_cast<int>(std::lround(static_cast<float>(width) / unit)),
                   static_cast<int>(std::lround(static_cast<float>(height) / unit))},
          .maximized = glfwGetWindowAttrib(handle_, GLFW_MAXIMIZED) != 0,
          .minimized = glfwGetWindowAttrib(handle_, GLFW_ICONIFIED) != 0};
}

void Window::SetState(const State& state) {
  const float unit = GetUnit();
  glfwSetWindowSize(handle_, static_cast<int>(static_cast<float>(state.size.width) * unit),
                    static_cast<int>(static_cast<float>(state.size.height) * unit));
  glfwRestoreWindow(handle_);
  if (state.maximized) glfwMaximizeWindow(handle_);
}

}  // namespace gui
