/*
 * Decides whether the events of the user or those of a script reach the consumers. What the user
 * holds is tracked even while automation runs, apart from what the consumers were told is down.
 * When control changes hands, the second record tells what to release and the first what to press
 * again.
 */
#include "input/InputRouter.h"

#include <utility>

namespace gui {

using namespace world::input;

namespace {

template <class T>
void Track(std::set<T>& pressed, T which, bool down) {
  if (down) {
    pressed.insert(which);
  } else {
    pressed.erase(which);
  }
}

void Track(std::set<Key>& keys, std::set<int>& buttons, const Event& event) {
  if (const auto* key = std::get_if<KeyboardKey>(&event)) Track(keys, key->key, key->down);
  if (const auto* button = std::get_if<MouseButton>(&event)) Track(buttons, button->button, button->down);
}

}  // namespace

void InputRouter::BeginFrame(IInputSource& source) {
  user_input_seen_ = false;
  for (const Event& event : source.TakeEvents()) {
    // Comes before automation ends below, so a key that ends it is already among those pressed
    // again. Deliver then sends the same press once more.
    Track(held_keys_, held_buttons_, event);

    if (const auto* focus = std::get_if<Focus>(&event)) {
      focused_ = focus->focused;
      if (!focused_) {
        // Their release will go to another window.
        held_keys_.clear();
        held_buttons_.clear();
        // During automation the delivered keys are the script's, which the focus of the window
        // doesn't concern.
        if (!automation_active_) ReleaseDeliveredInputs();
      }
    } else if (!std::holds_alternative<PointerLeave>(event)) {
      user_input_seen_ = true;
      SetAutomationActive(false);
    }

    if (!automation_active_) Deliver(event);
  }
}

void InputRouter::DispatchAutomation(IInputSource& source) {
  for (const Event& event : source.TakeEvents()) {
    if (automation_active_) Deliver(event);
  }
}

void InputRouter::SetAutomationActive(bool active) {
  if (active == automation_active_) return;

  ReleaseDeliveredInputs();
  automation_active_ = active;
  // A script is given the focus even if the window lacks it. Afterwards the consumers hear the
  // real state again.
  Broadcast(Focus{active || focused_});
  if (active || !focused_) return;
  for (const Key key : held_keys_) Deliver(KeyboardKey{key, true});
  for (const int button : held_buttons_) Deliver(MouseButton{button, true});
}

void InputRouter::Broadcast(const Event& event) {
  for (IInputConsumer* consumer : consumers_) consumer->OnInput(event);
}

void InputRouter::Deliver(const Event& event) {
  Track(delivered_keys_, delivered_buttons_, event);
  Broadcast(event);
}

void InputRouter::ReleaseDeliveredInputs() {
  // Broadcast is enough, as the exchange has already emptied the record that Deliver would update.
  for (const Key key : std::exchange(delivered_keys_, {})) Broadcast(KeyboardKey{key, false});
  for (const int button : std::exchange(delivered_buttons_, {})) Broadcast(MouseButton{button, false});
}

}  // namespace gui
