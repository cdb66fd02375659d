#pragma once

#include "widgets/SceneEditorLayout.h"
#include "world/Fields.h"

// Describes a row by the member that it edits; range and unit come from the member's field table:
//   layout.AddFloatSlider(Slider("Sun Size", sky, &NishitaSky::sun_size_degrees, "Angular diameter …"));
namespace gui {

inline constexpr SliderScale kLogarithmic = SliderScale::kLogarithmic;

// Null where the label says it.
constexpr const char* GetSymbol(world::Unit unit) {
  switch (unit) {
    case world::Unit::kMetres:
      return "m";
    case world::Unit::kDegrees:
      return "°";
    case world::Unit::kKelvin:
      return "K";
    case world::Unit::kWatts:
      return "W";
    case world::Unit::kWattsPerSquareMetre:
      return "W/m²";
    case world::Unit::kNone:
    case world::Unit::kStops:
    case world::Unit::kPerSquareMetre:
      break;
  }
  return nullptr;
}

// For values that are no member, and for rows with a range of their own.
inline FloatSliderParams Slider(const char* label, float& value, world::Range range, const char* unit,
                                const char* tooltip, SliderScale scale = SliderScale::kLinear) {
  return {label, &value, static_cast<float>(range.minimum), static_cast<float>(range.maximum), tooltip, unit, scale};
}

inline IntSliderParams Slider(const char* label, int& value, world::Range range, const char* unit,
                              const char* tooltip) {
  return {label, &value, static_cast<int>(range.minimum), static_cast<int>(range.maximum), tooltip, unit};
}

inline FloatDragParams Drag(const char* label, float& value, world::Range range, const char* unit, const char* tooltip,
                            float speed = 0.1f) {
  return {label, &value, static_cast<float>(range.minimum), static_cast<float>(range.maximum), tooltip, unit, speed};
}

template <class Component, class T, class... Scale>
auto Slider(const char* label, Component& component, T Component::*member, const char* tooltip, Scale... scale) {
  const auto& field = world::GetField(member);
  return Slider(label, component.*member, field.range, GetSymbol(field.unit), tooltip, scale...);
}

template <class Component>
FloatDragParams Drag(const char* label, Component& component, float Component::*member, const char* tooltip) {
  const auto& field = world::GetField(member);
  return Drag(label, component.*member, field.range, GetSymbol(field.unit), tooltip);
}

// Kelvins are stored as floats and edited as whole numbers.
inline bool AddTemperatureRow(SceneEditorLayout& layout, float& kelvin, const char* tooltip) {
  int whole = ToWholeNumber(kelvin);
  if (!layout.AddColorTemperatureSlider({"Temperature", &whole, tooltip})) return false;
  kelvin = static_cast<float>(whole);
  return true;
}

// A combo box that shows the preset which the values match. Returns the preset that the user chose in its place, else
// the first one: "Custom", which no `Apply` takes.
template <class Preset>
Preset AddPresetRow(SceneEditorLayout& layout, const char* label, std::span<const EnumOption> options, Preset current,
                    const char* tooltip) {
  return layout.AddCombo({label, options, &current, tooltip}) ? current : Preset::kCustom;
}

}  // namespace gui
