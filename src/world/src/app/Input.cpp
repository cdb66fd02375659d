/*
 * Translates a key's name into its Key by position. The table lists the names in the order of the
 * enum's values, so the index of a name is the value of its key, and a new key has to go into both
 * at the same place.
 */
#include "world/app/Input.h"

#include <algorithm>
#include <iterator>

namespace world::input {
namespace {

// clang-format off
constexpr std::string_view kKeyNames[] = {
    "Tab", "LeftArrow", "RightArrow", "UpArrow", "DownArrow", "PageUp", "PageDown", "Home", "End", "Insert", "Delete",
    "Backspace", "Space", "Enter", "Escape", "LeftCtrl", "LeftShift", "LeftAlt", "LeftSuper", "RightCtrl",
    "RightShift", "RightAlt", "RightSuper", "Menu",
    "0", "1", "2", "3", "4", "5", "6", "7", "8", "9",
    "A", "B", "C", "D", "E", "F", "G", "H", "I", "J", "K", "L", "M",
    "N", "O", "P", "Q", "R", "S", "T", "U", "V", "W", "X", "Y", "Z",
    "F1", "F2", "F3", "F4", "F5", "F6", "F7", "F8", "F9", "F10", "F11", "F12",
    "F13", "F14", "F15", "F16", "F17", "F18", "F19", "F20", "F21", "F22", "F23", "F24",
    "Apostrophe", "Comma", "Minus", "Period", "Slash", "Semicolon", "Equal", "LeftBracket", "Backslash",
    "RightBracket", "GraveAccent", "CapsLock", "ScrollLock", "NumLock", "PrintScreen", "Pause",
    "Keypad0", "Keypad1", "Keypad2", "Keypad3", "Keypad4", "Keypad5", "Keypad6", "Keypad7", "Keypad8", "Keypad9",
    "KeypadDecimal", "KeypadDivide", "KeypadMultiply", "KeypadSubtract", "KeypadAdd", "KeypadEnter", "KeypadEqual",
    "Oem102", "Ctrl", "Shift", "Alt", "Super"};
// clang-format on
static_assert(std::size(kKeyNames) == static_cast<std::size_t>(Key::kNone));

}  // namespace

// The match is exact, case included: "Tab" is index 0, "tab" isn't found. For an unknown name the
// search ends one past the last entry, and the static_assert makes that index equal to kNone.
Key FindKey(std::string_view name) {
  return static_cast<Key>(std::ranges::find(kKeyNames, name) - std::begin(kKeyNames));
}

}  // namespace world::input
