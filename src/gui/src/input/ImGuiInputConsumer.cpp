/*
 * Plays queued events into the state that Dear ImGui reads at the start of a frame. BeginFrame
 * offers them in order to a new Frame, which notes what has changed so far and refuses an event
 * that would hide or reorder an earlier one. The refused event and those behind it stay queued. A
 * press and a release that arrive together thus take two frames.
 */
#include "input/ImGuiInputConsumer.h"

#include <imgui_internal.h>

#include <algorithm>
#include <bitset>
#include <cfloat>

namespace gui {

using namespace world::input;

namespace {

constexpr size_t kMouseButtons = std::size(decltype(ImGuiIO::MouseDown){});

// Whether the key may also have typed a character.
bool IsCharacterKey(Key key) {
  // These comparisons, like those in IsModifier, depend on the order of the Key enum.
  return key == Key::kSpace || (key >= Key::k0 && key <= Key::kZ) ||
         (key >= Key::kApostrophe && key <= Key::kGraveAccent) || (key >= Key::kKeypad0 && key <= Key::kKeypadEqual);
}

bool IsModifier(Key key) {
  // The first range has the left and right keys, the second the merged ones that set KeyCtrl and
  // the like.
  return (key >= Key::kLeftCtrl && key <= Key::kRightSuper) || (key >= Key::kCtrl && key <= Key::kSuper);
}

// Dear ImGui forgets after each frame what kind of input has the keyboard. It edits numbers in buffers of its own,
// which are of these sizes.
bool IsNumberEdited() {
  const ImGuiInputTextState& input = GImGui->InputTextState;
  // The text must not be empty before its first character is read. That is the text from when
  // editing began, so "12" or "-3" counts as a number and "abc" doesn't.
  if (GImGui->ActiveId == 0 || GImGui->ActiveId != input.ID || input.InitialTextA.empty()) return false;
  const char first = input.InitialTextA.front();
  return (input.BufCapacityA == 32 || input.BufCapacityA == 64) && (first == '-' || (first >= '0' && first <= '9'));
}

// Hands over the events of one frame. Each function returns false when its event must wait for the next frame.
class Frame {
 public:
  explicit Frame(ImGuiIO& io) : io_(io) {}

  bool operator()(const PointerMove& move) { return MoveTo({move.x, move.y}); }
  // Dear ImGui takes this position to mean that there is no pointer.
  bool operator()(const PointerLeave&) { return MoveTo({-FLT_MAX, -FLT_MAX}); }

  bool operator()(const MouseButton& event) {
    const auto button = static_cast<size_t>(event.button);
    // Such events are taken without effect; refusing them would block the queue for good. A
    // negative button becomes a huge size_t and ends here too.
    if (button >= kMouseButtons || io_.MouseDown[button] == event.down) return true;
    // An earlier move is no obstacle, as the click then simply happens at the new position.
    if (buttons_changed_[button] || scrolled_) return false;
    io_.MouseDown[button] = event.down;
    buttons_changed_.set(button);
    return true;
  }

  bool operator()(const Scroll& scroll) {
    if (moved_ || buttons_changed_.any()) return false;
    // Added up, so several scroll events fit into one frame.
    io_.MouseWheelH += scroll.dx;
    io_.MouseWheel += scroll.dy;
    scrolled_ = true;
    return true;
  }

  bool operator()(const KeyboardKey& event) {
    const auto key = static_cast<size_t>(event.key);
    // Keys from kNone on have no slot in the array and are dropped.
    if (event.key >= Key::kNone || io_.KeysDown[key] == event.down) return true;
    // A key after text waits, so that typing "a" and then pressing Backspace keeps its order.
    if (keys_changed_[key] || typed_ || buttons_changed_.any()) return false;
    // A key that went down in this frame is a shortcut only with the modifiers of that moment.
    if (IsModifier(event.key) && chord_changed_) return false;
    io_.KeysDown[key] = event.down;
    keys_changed_.set(key);
    chord_changed_ |= !IsModifier(event.key);
    other_key_changed_ |= !IsCharacterKey(event.key);
    io_.KeyCtrl = IsDown(Key::kCtrl);
    io_.KeyShift = IsDown(Key::kShift);
    io_.KeyAlt = IsDown(Key::kAlt);
    io_.KeySuper = IsDown(Key::kSuper);
    return true;
  }

  bool operator()(const Text& text) {
    // Text may share a frame with the character key that typed it, but not with a key such as
    // Enter before it.
    if (other_key_changed_ || moved_ || scrolled_ || buttons_changed_.any()) return false;
    io_.AddInputCharactersUTF8(AdaptToInput(text.text).c_str());
    typed_ = true;
    return true;
  }

  bool operator()(const Focus& focus) {
    io_.AddFocusEvent(focus.focused);
    return true;
  }

 private:
  bool MoveTo(ImVec2 position) {
    if (io_.MousePos.x == position.x && io_.MousePos.y == position.y) return true;
    // A click has to be seen where it happened, so a later move waits. Moves in a row replace one
    // another and need one frame.
    if (buttons_changed_.any() || scrolled_ || keys_changed_.any() || typed_) return false;
    io_.MousePos = position;
    moved_ = true;
    return true;
  }

  bool IsDown(Key key) const { return io_.KeysDown[static_cast<int>(key)]; }

  ImGuiIO& io_;
  bool moved_ = false;
  bool scrolled_ = false;
  bool typed_ = false;
  bool other_key_changed_ = false;
  bool chord_changed_ = false;  // a key that isn't a modifier
  std::bitset<kMouseButtons> buttons_changed_;
  std::bitset<static_cast<size_t>(Key::kNone)> keys_changed_;
};

}  // namespace

std::string AdaptToInput(std::string text) {
  if (IsNumberEdited()) std::ranges::replace(text, ',', '.');
  return text;
}

ImGuiInputConsumer::ImGuiInputConsumer() {
  ImGuiIO& io = ImGui::GetIO();
  // Needs the Key enum to begin at 0 with the same keys in the same order as Dear ImGui has from
  // Tab to Escape.
  for (int key = ImGuiKey_Tab; key <= ImGuiKey_Escape; ++key) io.KeyMap[key] = key - ImGuiKey_Tab;
  io.KeyMap[ImGuiKey_KeyPadEnter] = static_cast<int>(Key::kKeypadEnter);
  io.KeyMap[ImGuiKey_A] = static_cast<int>(Key::kA);
  io.KeyMap[ImGuiKey_C] = static_cast<int>(Key::kC);
  io.KeyMap[ImGuiKey_V] = static_cast<int>(Key::kV);
  io.KeyMap[ImGuiKey_X] = static_cast<int>(Key::kX);
  io.KeyMap[ImGuiKey_Y] = static_cast<int>(Key::kY);
  io.KeyMap[ImGuiKey_Z] = static_cast<int>(Key::kZ);
}

void ImGuiInputConsumer::BeginFrame() {
  // Lives for one call, which clears all notes about the previous frame.
  Frame frame(ImGui::GetIO());
  while (!waiting_.empty() && std::visit(frame, waiting_.front())) waiting_.pop_front();
}

}  // namespace gui
