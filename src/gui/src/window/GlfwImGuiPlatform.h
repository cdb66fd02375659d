#pragma once

#include <imgui.h>

#include <array>

struct GLFWcursor;
struct GLFWwindow;

namespace gui {

// Gives the current ImGui context the clipboard and the mouse cursors of a window. Input comes through the InputRouter.
class GlfwImGuiPlatform {
 public:
  explicit GlfwImGuiPlatform(GLFWwindow* window);
  ~GlfwImGuiPlatform();
  GlfwImGuiPlatform(const GlfwImGuiPlatform&) = delete;
  GlfwImGuiPlatform& operator=(const GlfwImGuiPlatform&) = delete;

  // Shows the cursor that the last frame asked for.
  void UpdateCursor();

 private:
  GLFWwindow* window_;
  ImGuiMouseCursor shown_ = ImGuiMouseCursor_Arrow;
  std::array<GLFWcursor*, ImGuiMouseCursor_COUNT> cursors_{};  // null where the system lacks the shape
};

}  // namespace gui
