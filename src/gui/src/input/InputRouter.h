#pragma once

#include <set>
#include <vector>

#include "world/app/Input.h"

namespace gui {

// Gives input to its consumers: the user's, or a script's while automation is active. The first input of the user ends
// automation; whatever the script held is released then, and what the user holds is pressed again.
class InputRouter {
 public:
  explicit InputRouter(std::vector<world::input::IInputConsumer*> consumers) : consumers_(std::move(consumers)) {}

  // Takes the user's events of this frame.
  void BeginFrame(world::input::IInputSource& source);
  // Takes a script's events. They count only while automation is active.
  void DispatchAutomation(world::input::IInputSource& source);

  void SetAutomationActive(bool active);
  bool IsAutomationActive() const { return automation_active_; }

  // Whether the user did something in this frame or holds a key or button.
  bool IsUserActive() const { return user_input_seen_ || !held_keys_.empty() || !held_buttons_.empty(); }
  // Whether the consumers were told that a key or button is down.
  bool IsAnythingPressed() const { return !delivered_keys_.empty() || !delivered_buttons_.empty(); }

 private:
  void Broadcast(const world::input::Event& event);
  void Deliver(const world::input::Event& event);
  void ReleaseDeliveredInputs();

  std::vector<world::input::IInputConsumer*> consumers_;
  bool automation_active_ = false;
  bool user_input_seen_ = false;
  bool focused_ = true;

  // What the user holds down, and what the consumers think is down.
  std::set<world::input::Key> held_keys_;
  std::set<int> held_buttons_;
  std::set<world::input::Key> delivered_keys_;
  std::set<int> delivered_buttons_;
};

}  // namespace gui
