#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "cgmath/Rectangle.h"
#include "cgmath/Vector.h"
#include "world/Forward.h"
#include "world/app/UiAutomation.h"

// Names a control as its user would.
//
// The label is a whole text on the screen, with or without an icon before it. It stands for the control that it is
// written on, else for the next one to its right, else for itself. A control without a text goes by its label in the
// code ("##Search"). While a menu, a list or a modal dialog is open, what it holds comes first.
struct Control {
  Control(const char* label, int index = 0) : label(label), index(index) {}
  Control(std::string label, int index = 0) : label(std::move(label)), index(index) {}

  // The second field of a row is `Control("Position").Next()`.
  Control Next(int count = 1) const {
    Control control = *this;
    control.skip += count;
    return control;
  }

  // In the scene editor a label stands over its row: `Control("Power").Below()` is the first control there.
  Control Below() const {
    Control control = *this;
    control.below = true;
    return control;
  }

  std::string label;
  int index;  // among those of this label that are in sight
  int skip = 0;
  bool below = false;
};

// Somebody at an interface that is drawn into memory. Scrolls to what isn't in sight, and throws with a list of what
// is when a control isn't there at all. Each action returns when the interface has come to rest.
class User {
 public:
  using Steps = std::vector<world::UiInputStep>;

  User(world::World& world, std::function<void()> draw_frame) : world_(world), draw_frame_(std::move(draw_frame)) {}

  // Whether this stands on the screen, be it part of a longer text or wrapped. Doesn't scroll.
  bool Sees(const std::string& text);
  bool Finds(const Control& control) { return Search(control).has_value(); }
  bool IsEnabled(const Control& control) { return Get(control).enabled; }
  cgmath::Rectangle<float> Locate(const Control& control) { return Get(control).place; }
  std::string ReadValue(const Control& control);    // the text on it
  std::string ReadTooltip(const Control& control);  // empty without one

  // `modifier` is a key that is held meanwhile: "Ctrl", "Shift".
  void Click(const Control& control, const std::string& modifier = "") { ClickAt(GetCenter(control), modifier); }
  void ClickAt(cgmath::Point2f place, const std::string& modifier = "");
  void DoubleClick(const Control& control);
  void RightClick(const Control& control);
  // For buttons that show only an icon: the first one in sight whose tooltip begins like this.
  void ClickByTooltip(const std::string& start);
  // One after the other: a way through the menus, or a combo box and its entry.
  void Choose(const std::vector<Control>& path);
  void Drag(const Control& control, float right, float down = 0);
  void DragAt(cgmath::Point2f from, cgmath::Point2f to);
  // Replaces the content of a text field, a slider or a drag field and confirms it.
  void Enter(const Control& control, const std::string& text);
  void Type(const std::string& text);
  void Press(const std::string& keys);  // "Escape", "Ctrl+S"

  void Wait(int frames);
  // Throws if it takes a minute.
  void WaitFor(const std::function<bool()>& condition);
  // One step a frame. Returns the answered request.
  std::shared_ptr<world::UiAutomationRequest> Play(Steps steps, bool capture = false);
  // For a look at what a test does.
  void SaveScreenshot(const std::string& png_path);

 private:
  struct Found {
    cgmath::Rectangle<float> place;
    bool enabled = true;
  };

  static std::optional<Found> FindInSight(const Control& control);
  std::optional<Found> Search(const Control& control);
  Found Get(const Control& control);
  cgmath::Point2f GetCenter(const Control& control);
  std::string ReadTooltipAt(cgmath::Point2f place);
  void Act(Steps steps, const std::string& modifier = "");

  world::World& world_;
  std::function<void()> draw_frame_;
};
