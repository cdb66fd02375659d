#include "window/Window.h"

#define GLFW_INCLUDE_NONE
#include <GLFW/glfw3.h>
#include <spdlog/spdlog.h>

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
  glfwSetWindowSizeLimits(handle_, 1024, 800, 8000, 6000);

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

}  // namespace gui
