/*
 * Connects ImGui to a GLFW window for the clipboard and the mouse cursor. The constructor installs
 * the callbacks and creates the cursors, UpdateCursor applies ImGui's choice, and the destructor
 * takes everything back. All of them act on the current ImGui context, and GLFW must be
 * initialised throughout.
 */
#include "window/GlfwImGuiPlatform.h"

#define GLFW_INCLUDE_NONE
#include <GLFW/glfw3.h>

#include <string>

#include "input/ImGuiInputConsumer.h"

namespace gui {
namespace {

GLFWwindow* Window(void* user_data) { return static_cast<GLFWwindow*>(user_data); }

}  // namespace

GlfwImGuiPlatform::GlfwImGuiPlatform(GLFWwindow* window) : window_(window) {
  ImGuiIO& io = ImGui::GetIO();
  io.BackendPlatformName = "lumentide_glfw";
  io.BackendFlags |= ImGuiBackendFlags_HasMouseCursors;
  io.ClipboardUserData = window;
  io.GetClipboardTextFn = [](void* data) -> const char* {
    // Static, because ImGui reads the returned pointer after the callback has ended. It holds
    // until the next paste.
    static std::string text;
    const char* copied = glfwGetClipboardString(Window(data));
    if (!copied) return nullptr;
    text = AdaptToInput(copied);
    return text.c_str();
  };
  io.SetClipboardTextFn = [](void* data, const char* text) { glfwSetClipboardString(Window(data), text); };

  // A shape that the system lacks is no error. Diagonal and forbidding cursors are missing everywhere.
  const GLFWerrorfun report_error = glfwSetErrorCallback(nullptr);
  cursors_[ImGuiMouseCursor_Arrow] = glfwCreateStandardCursor(GLFW_ARROW_CURSOR);
  cursors_[ImGuiMouseCursor_TextInput] = glfwCreateStandardCursor(GLFW_IBEAM_CURSOR);
  cursors_[ImGuiMouseCursor_ResizeNS] = glfwCreateStandardCursor(GLFW_VRESIZE_CURSOR);
  cursors_[ImGuiMouseCursor_ResizeEW] = glfwCreateStandardCursor(GLFW_HRESIZE_CURSOR);
  cursors_[ImGuiMouseCursor_Hand] = glfwCreateStandardCursor(GLFW_HAND_CURSOR);
  glfwSetErrorCallback(report_error);
  // Clears the error that a missing shape left behind, so that a later glfwGetError doesn't report
  // it.
  glfwGetError(nullptr);
}

GlfwImGuiPlatform::~GlfwImGuiPlatform() {
  for (GLFWcursor* cursor : cursors_) {
    if (cursor) glfwDestroyCursor(cursor);
  }
  ImGuiIO& io = ImGui::GetIO();
  io.BackendPlatformName = nullptr;
  io.BackendFlags &= ~ImGuiBackendFlags_HasMouseCursors;
  io.ClipboardUserData = nullptr;
  io.GetClipboardTextFn = nullptr;
  io.SetClipboardTextFn = nullptr;
}

void GlfwImGuiPlatform::UpdateCursor() {
  const ImGuiIO& io = ImGui::GetIO();
  // When ImGui draws the cursor itself, the system's is hidden, or two would show.
  const ImGuiMouseCursor wanted = io.MouseDrawCursor ? ImGuiMouseCursor_None : ImGui::GetMouseCursor();
  // GLFW is called only when the shape changes.
  if (wanted == shown_ || (io.ConfigFlags & ImGuiConfigFlags_NoMouseCursorChange)) return;
  shown_ = wanted;

  if (wanted == ImGuiMouseCursor_None) return glfwSetInputMode(window_, GLFW_CURSOR, GLFW_CURSOR_HIDDEN);
  GLFWcursor* cursor = cursors_[static_cast<size_t>(wanted)];
  // A missing shape falls back to the arrow; if that is null too, GLFW shows its default cursor.
  glfwSetCursor(window_, cursor ? cursor : cursors_[ImGuiMouseCursor_Arrow]);
  glfwSetInputMode(window_, GLFW_CURSOR, GLFW_CURSOR_NORMAL);
}

}  // namespace gui
