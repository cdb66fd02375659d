#pragma once

#include <cstdint>
#include <cstring>
#include <span>
#include <type_traits>

// Three ways to choose one of a few values.
namespace gui {

// An enumeration or an integer of 32 bits.
template <class T>
concept EnumValue = sizeof(T) == sizeof(std::int32_t) && (std::is_enum_v<T> || std::is_integral_v<T>);

struct EnumOption {
  template <EnumValue T>
  constexpr EnumOption(T option, const char* text) : value(static_cast<std::int32_t>(option)), label(text) {}

  std::int32_t value;
  const char* label;
};

// The variable that a selector edits, whatever its type.
class EnumPointer {
 public:
  template <EnumValue T>
  EnumPointer(T* variable) : variable_(variable) {}

  bool Holds(const EnumOption& option) const { return std::memcmp(variable_, &option.value, sizeof option.value) == 0; }
  void Store(const EnumOption& option) const { std::memcpy(variable_, &option.value, sizeof option.value); }

 private:
  void* variable_;
};

struct EnumSelectorParams {
  const char* label;
  std::span<const EnumOption> options;  // in the order on the screen
  EnumPointer value;
  const char* tooltip = nullptr;
};

// Buttons that touch, in as many rows as they need, without the label. They act when pressed. True on a change.
bool DrawSegmentedControl(const EnumSelectorParams& params);

// The label, and a combo box under it. True on a change.
bool DrawEnumCombo(const EnumSelectorParams& params);

// The label, and radio buttons under it. True on every click, also one on the option in use.
bool DrawEnumRadioGroup(const EnumSelectorParams& params);

}  // namespace gui
