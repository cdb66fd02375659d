#pragma once

#include <string>
#include <string_view>
#include <variant>
#include <vector>

// What a person at the window does, in the form that a script can produce as well.
namespace world::input {

// The order holds for stored scripts: a key's number is its place among the key names.
// clang-format off
enum class Key : int {
  kTab, kLeftArrow, kRightArrow, kUpArrow, kDownArrow, kPageUp, kPageDown, kHome, kEnd, kInsert, kDelete, kBackspace,
  kSpace, kEnter, kEscape, kLeftCtrl, kLeftShift, kLeftAlt, kLeftSuper, kRightCtrl, kRightShift, kRightAlt,
  kRightSuper, kMenu,
  k0, k1, k2, k3, k4, k5, k6, k7, k8, k9,
  kA, kB, kC, kD, kE, kF, kG, kH, kI, kJ, kK, kL, kM, kN, kO, kP, kQ, kR, kS, kT, kU, kV, kW, kX, kY, kZ,
  kF1, kF2, kF3, kF4, kF5, kF6, kF7, kF8, kF9, kF10, kF11, kF12,
  kF13, kF14, kF15, kF16, kF17, kF18, kF19, kF20, kF21, kF22, kF23, kF24,
  kApostrophe, kComma, kMinus, kPeriod, kSlash, kSemicolon, kEqual, kLeftBracket, kBackslash, kRightBracket,
  kGraveAccent, kCapsLock, kScrollLock, kNumLock, kPrintScreen, kPause,
  kKeypad0, kKeypad1, kKeypad2, kKeypad3, kKeypad4, kKeypad5, kKeypad6, kKeypad7, kKeypad8, kKeypad9,
  kKeypadDecimal, kKeypadDivide, kKeypadMultiply, kKeypadSubtract, kKeypadAdd, kKeypadEnter, kKeypadEqual,
  kOem102,
  // States of the modifiers, whichever key holds them.
  kCtrl, kShift, kAlt, kSuper,
  kNone,
};
// clang-format on

// The key of a name as in "Enter", "A" or "Keypad0"; kNone when no key is called that.
Key FindKey(std::string_view name);

// In pixels of the framebuffer, from its top left corner.
struct PointerMove {
  float x = 0;
  float y = 0;

  bool operator==(const PointerMove&) const = default;
};

// The pointer is no longer over the window.
struct PointerLeave {
  bool operator==(const PointerLeave&) const = default;
};

struct MouseButton {
  int button = 0;  // 0 left, 1 right, 2 middle, 3 and 4 extra
  bool down = false;

  bool operator==(const MouseButton&) const = default;
};

// Steps of the wheel, to the right and up.
struct Scroll {
  float dx = 0;
  float dy = 0;

  bool operator==(const Scroll&) const = default;
};

struct KeyboardKey {
  Key key = Key::kNone;
  bool down = false;

  bool operator==(const KeyboardKey&) const = default;
};

struct Text {
  std::string text;  // UTF-8, never empty

  bool operator==(const Text&) const = default;
};

struct Focus {
  bool focused = false;

  bool operator==(const Focus&) const = default;
};

using Event = std::variant<PointerMove, PointerLeave, MouseButton, Scroll, KeyboardKey, Text, Focus>;

class IInputSource {
 public:
  virtual ~IInputSource() = default;

  // What happened since the last call, in order.
  virtual std::vector<Event> TakeEvents() = 0;
};

class IInputConsumer {
 public:
  virtual ~IInputConsumer() = default;

  virtual void OnInput(const Event& event) = 0;
};

}  // namespace world::input
