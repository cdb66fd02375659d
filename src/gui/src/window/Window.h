#pragma once

#include <string>

#include "cgmath/Size.h"

struct GLFWwindow;

namespace gui {

// The render window on the screen, with the GPU device that draws into it.
class Window {
 public:
  struct State {
    cgmath::Size<int> size;  // in units that look the same on every screen: pixels at a content scale of 1
    bool maximized = false;
    bool minimized = false;
  };

  // Hidden until WindowSurface shows its first picture. Not valid when something fails; the log says what.
  Window(cgmath::Size<int> size, const std::string& title);
  ~Window();
  Window(const Window&) = delete;
  Window& operator=(const Window&) = delete;

  bool IsValid() const { return valid_; }
  GLFWwindow* GetHandle() const { return handle_; }

  // 0 where the desktop is no X11.
  unsigned long GetX11Window() const;

  bool ShouldClose() const;
  State GetState() const;
  // Never larger than the screen. The size still counts as the one that was set until the user changes it.
  void SetState(const State& state);
  void Hide();

 private:
  float GetUnit() const;
  // From the units of a state to those of the system.
  cgmath::Size<int> ToUnits(const cgmath::Size<int>& size) const;
  cgmath::Size<int> FitToScreen(const cgmath::Size<int>& size) const;

  GLFWwindow* handle_ = nullptr;
  bool valid_ = false;
  cgmath::Size<int> wanted_size_;  // as last set
  cgmath::Size<int> fitted_size_;  // what the screen had room for, in the units of the system
};

}  // namespace gui
