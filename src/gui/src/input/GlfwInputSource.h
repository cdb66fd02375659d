#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "world/app/Input.h"

struct GLFWwindow;

namespace gui {

// The user's input at a window.
class GlfwInputSource final : public world::input::IInputSource {
 public:
  explicit GlfwInputSource(GLFWwindow* window);
  ~GlfwInputSource() override;
  GlfwInputSource(const GlfwInputSource&) = delete;
  GlfwInputSource& operator=(const GlfwInputSource&) = delete;

  std::vector<world::input::Event> TakeEvents() override;

  // Whether the window lost what it showed, under another one for example, since the last call.
  bool TakeDamage() { return std::exchange(damaged_, false); }

  // From a key code of GLFW. Nothing for keys that have no place in the interface.
  static std::optional<world::input::Key> TranslateKey(int glfw_key);
  // The key code that carries the only character of a printed key name, so that shortcuts follow the user's keyboard
  // layout; otherwise the key itself.
  static int FollowLayout(int glfw_key, const char* printed_name);

 private:
  void Add(world::input::Event event) { events_.push_back(std::move(event)); }
  void AddPointer();
  void UpdateModifiers();
  void OnKey(int glfw_key, int scan_code, int action);
  void OnCharacter(unsigned int code_point);

  GLFWwindow* window_;
  std::vector<world::input::Event> events_;  // pointer positions are still in window coordinates
  bool damaged_ = false;
};

}  // namespace gui
