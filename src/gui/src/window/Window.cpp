#include "window/Window.h"

#define GLFW_INCLUDE_NONE
#include <GLFW/glfw3.h>
#include <spdlog/spdlog.h>

#include <algorithm>
#include <cmath>

#include "graphics/sokol/Device.h"
#include "graphics/sokol/Readback.h"

// Only the builds of GLFW for X11 have it, and its header would bring all the names of Xlib.
extern "C" [[gnu::weak]] unsigned long glfwGetX11Window(GLFWwindow* window);

namespace gui {

Window::Window(cgmath::Size<int> size, const std::string& title) {
  glfwSetErrorCallback(
      [](int code, const char* description) { spdlog::error("GLFW error: {}: {}", code, description); });
  if (!glfwInit()) return;

  glfwWindowHint(GLFW_CONTEXT_VERSION_MAJOR, 4);
  glfwWindowHint(GLFW_CONTEXT_VERSION_MINOR, 5);
  glfwWindowHint(GLFW_OPENGL_PROFILE, GLFW_OPENGL_CORE_PROFILE);
  glfwWindowHint(GLFW_VISIBLE, GLFW_FALSE);
  handle_ = glfwCreateWindow(size.width, size.height, title.c_str(), nullptr, nullptr);
  if (!handle_) {
    spdlog::error("Failed to create GLFW window.");
    return;
  }
  const cgmath::Size<int> smallest = FitToScreen({1024, 800});
  const cgmath::Size<int> largest = ToUnits({8000, 6000});
  glfwSetWindowSizeLimits(handle_, smallest.width, smallest.height, largest.width, largest.height);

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

unsigned long Window::GetX11Window() const { return glfwGetX11Window ? glfwGetX11Window(handle_) : 0; }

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

cgmath::Size<int> Window::ToUnits(const cgmath::Size<int>& size) const {
  const float unit = GetUnit();
  const auto scale = [unit](int length) { return static_cast<int>(static_cast<float>(length) * unit); };
  return {scale(size.width), scale(size.height)};
}

// The screen may be smaller than the one that the window was last on, or than any window should be.
cgmath::Size<int> Window::FitToScreen(const cgmath::Size<int>& size) const {
  GLFWmonitor* screen = glfwGetPrimaryMonitor();
  if (!screen) return ToUnits(size);

  cgmath::Size<int> room;
  glfwGetMonitorWorkarea(screen, nullptr, nullptr, &room.width, &room.height);
  int left = 0;
  int top = 0;
  int right = 0;
  int bottom = 0;
  glfwGetWindowFrameSize(handle_, &left, &top, &right, &bottom);
  const cgmath::Size<int> wanted = ToUnits(size);
  return {std::clamp(wanted.width, 1, std::max(room.width - left - right, 1)),
          std::clamp(wanted.height, 1, std::max(room.height - top - bottom, 1))};
}

Window::State Window::GetState() const {
  cgmath::Size<int> size;
  glfwGetWindowSize(handle_, &size.width, &size.height);
  const auto to_state = [unit = GetUnit()](int length) {
    return static_cast<int>(std::lround(static_cast<float>(length) / unit));
  };
  return {.size = size == fitted_size_ ? wanted_size_ : cgmath::Size<int>{to_state(size.width), to_state(size.height)},
          .maximized = glfwGetWindowAttrib(handle_, GLFW_MAXIMIZED) != 0,
          .minimized = glfwGetWindowAttrib(handle_, GLFW_ICONIFIED) != 0};
}

void Window::SetState(const State& state) {
  wanted_size_ = state.size;
  fitted_size_ = FitToScreen(state.size);
  glfwSetWindowSize(handle_, fitted_size_.width, fitted_size_.height);
  if (state.maximized) glfwMaximizeWindow(handle_);
}

void Window::Hide() { glfwHideWindow(handle_); }

}  // namespace gui
