/*
 * Draws the rows that edit one number or colour, anew in each frame: the caller's value is read,
 * shown, and written only when the user changes it. A slider row is a track, a value box and, but
 * for the colour temperature, step buttons; the track is left out where the layout gives it no
 * width. The parts edit the same value one after the other, so the box already shows what the
 * track stored in this frame. Numbers are bounded in Store, which also tells whether they changed.
 * The label's id scope keeps fixed names such as "##slider" apart between rows.
 */
#include "widgets/ValueWidgets.h"

#include <fmt/printf.h>

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>
#include <utility>

#include "cgmath/Spectrum.h"
#include "cgmath/SrgbCurve.h"
#include "style/ImGui.h"
#include "style/Scopes.h"
#include "widgets/SliderParts.h"
#include "widgets/Text.h"
#include "world/scene/LightFields.h"

namespace gui {
namespace {

using namespace detail;

// The track's colours, its grab and the value box all take their ends from here, which keeps each
// colour above its temperature.
constexpr world::Range kKelvinRange = world::GetField(&world::Light::temperature).range;

// Stores what the user asked for, within bounds. Returns whether that changed the value.
template <class T>
bool Store(T& value, double wanted, double min, double max) {
  // A NaN would otherwise become min: std::min hands it on, and std::max then prefers min.
  if (std::isnan(wanted)) return false;
  // Bounded as a double before the cast, since casting what an int can't hold is undefined. For an
  // int the cast truncates: 5.7 is stored as 5.
  const T bounded = static_cast<T>(std::max(min, std::min(wanted, max)));
  return std::exchange(value, bounded) != bounded;
}

// The value box, which stands after the track if there is one.
template <class T>
bool DrawValueBox(T& value, T min, T max, const char* unit, float width, bool has_step_buttons = true) {
  constexpr bool kIsFloat = std::is_same_v<T, float>;
  const ScopedValueField field({"##input", width, has_step_buttons});
  const std::string format = AppendUnit(kIsFloat ? "%.2f" : "%d", unit);

  // A long number gets the room of the padding.
  const ImVec2 padding = ImGui::GetStyle().FramePadding;
  // With a width of 80 and a text of 70, 10 remain, so the padding is at most 5 on each side. A
  // text wider than the box gets none.
  const float room = width - ImGui::CalcTextSize(fmt::sprintf(format, value).c_str()).x;
  const ScopedStyle tighter(ImGuiStyleVar_FramePadding, {std::clamp(std::floor(room / 2), 0.0f, padding.x), padding.y});

  // ImGui edits a copy, so an unbounded number never reaches the caller. Without an edit Store
  // isn't called, and a value that lies outside the bounds stays as it is.
  T typed = value;
  ImGui::InputScalar("##input", kIsFloat ? ImGuiDataType_Float : ImGuiDataType_S32, &typed, nullptr, nullptr,
                     format.c_str());
  ReadThousands(typed);
  return WasTextEdited() && Store(value, typed, min, max);
}

// How many steps the user asks for, up or down.
int DrawSteps() { return DrawStepButtons() * (ImGui::GetIO().KeyShift ? 10 : 1); }

template <class T>
bool DrawLinearRow(T& value, T min, T max, const char* unit, double step) {
  const SliderRowLayout layout = CalcSliderRowLayout(true);
  // As a double, because the difference of two ints can overflow.
  const double span = static_cast<double>(max) - min;
  bool changed = false;
  if (layout.slider_width > 0) {
    const std::optional<float> position = DragSliderTrack("##slider", layout.slider_width);
    changed = position && Store(value, min + span * *position, min, max);
    RenderSliderTrack(static_cast<float>((static_cast<double>(value) - min) / span));
    ImGui::SameLine();
  }

  // With |= the box is drawn even when the track has changed the value; || would skip it for that
  // frame.
  changed |= DrawValueBox(value, min, max, unit, layout.value_width);
  // The sum is a double too, so a step up from the largest int is bounded instead of overflowing.
  if (const int steps = DrawSteps()) changed |= Store(value, value + steps * step, min, max);
  return changed;
}

// A step is a hundredth of the decades. Below the minimum comes 0.
float StepLogarithmically(float value, int steps, float min, float max) {
  // 0 has no logarithm, so it is a stop of its own: a step up from it leads to min, and a step
  // down from min leads back.
  if (steps > 0 && value <= 0) return min;
  if (steps < 0 && value <= min) return 0;
  // From 0.01 to 10000 there are 6 decades, so a step adds 0.06 to the exponent and takes 1 to
  // about 1.15.
  const float step = (std::log10(max) - std::log10(min)) / 100;
  const float exponent = std::log10(std::clamp(value, min, max)) + static_cast<float>(steps) * step;
  // Ten steps at once stop at min, even from just above it; the next one down reaches 0. The clamp
  // also catches the rounding of the power.
  return std::clamp(std::pow(10.0f, exponent), min, max);
}

bool DrawLogarithmicRow(float& value, float min, float max, const char* unit) {
  // The logarithm needs a positive minimum, so 0 becomes the smallest normal float. Raising max to
  // it keeps the bounds in order for std::clamp.
  min = std::max(min, FLT_MIN);
  max = std::max(min, max);
  const SliderRowLayout layout = CalcSliderRowLayout(true);
  bool changed = false;
  if (layout.slider_width > 0) {
    const std::optional<float> position = DragSliderTrack("##slider", layout.slider_width);
    changed = position && Store(value, SliderPositionToValue(*position, min, max), 0, max);
    RenderSliderTrack(ValueToSliderPosition(value, min, max));
    ImGui::SameLine();
  }

  // The lower bound is 0 and not min, so that 0 and what lies between them can be typed.
  changed |= DrawValueBox(value, 0.0f, max, unit, layout.value_width);
  if (const int steps = DrawSteps()) changed |= Store(value, StepLogarithmically(value, steps, min, max), 0, max);
  return changed;
}

using Gradient = std::array<ImU32, 101>;

// Samples the spectrum of a black body at 81 wavelengths, 380 to 780 in steps of 5, for each of
// 101 evenly spaced temperatures, and turns each spectrum into one colour.
Gradient ComputeBlackbodyGradient() {
  std::array<float, 81> wavelengths{};
  for (std::size_t i = 0; i < wavelengths.size(); ++i) wavelengths[i] = 380 + 5 * static_cast<float>(i);

  Gradient gradient{};
  for (std::size_t i = 0; i < gradient.size(); ++i) {
    const double kelvin = std::lerp(kKelvinRange.minimum, kKelvinRange.maximum, static_cast<double>(i) / 100);
    std::array<float, wavelengths.size()> spectrum{};
    cgmath::BlackbodyNormalized(wavelengths.data(), wavelengths.size(), static_cast<float>(kelvin), spectrum.data());
    const auto [r, g, b] = cgmath::FromSampledSpectrum(wavelengths.data(), spectrum.data(), wavelengths.size());
    // Channels can fall outside 0 to 1; unclamped, they would spill into other bytes of the colour
    // or make the cast undefined.
    const auto to_byte = [](float channel) { return static_cast<ImU32>(std::clamp(channel, 0.0f, 1.0f) * 255); };
    gradient[i] = IM_COL32(to_byte(r), to_byte(g), to_byte(b), 255);
  }
  return gradient;
}

void RenderBlackbodyTrack() {
  // Computed at the first drawing and then kept, as 101 spectra are too much work for every frame.
  static const Gradient kGradient = ComputeBlackbodyGradient();
  const TrackRect track = SliderTrackRect();
  const auto get_x = [&](std::size_t i) { return std::lerp(track.min.x, track.max.x, static_cast<float>(i) / 100); };
  // 101 colours bound 100 rectangles. Neighbours share a colour at their common edge, so no seam
  // shows.
  for (std::size_t i = 0; i + 1 < kGradient.size(); ++i) {
    // Applies the style's current alpha, which therefore must not be part of the kept gradient.
    const ImU32 left = ImGui::GetColorU32(kGradient[i]);
    const ImU32 right = ImGui::GetColorU32(kGradient[i + 1]);
    ImGui::GetWindowDrawList()->AddRectFilledMultiColor({get_x(i), track.min.y}, {get_x(i + 1), track.max.y}, left,
                                                        right, right, left);
  }
}

}  // namespace

bool DrawFloatSlider(FloatSliderParams&& params) {
  const ScopedId id(params.label);
  return params.scale == SliderScale::kLogarithmic
             ? DrawLogarithmicRow(*params.value, params.min, params.max, params.unit)
             : DrawLinearRow(*params.value, params.min, params.max, params.unit, 0.01);
}

bool DrawIntSlider(IntSliderParams&& params) {
  const ScopedId id(params.label);
  return DrawLinearRow(*params.value, params.min, params.max, params.unit, 1);
}

bool DrawFloatDrag(FloatDragParams&& params) {
  const ScopedId id(params.label);
  float& value = *params.value;
  bool changed = false;
  {
    // The block ends this scope before the step buttons are drawn, as the return from DrawValueBox
    // does in the slider rows.
    const ScopedValueField field(
        {"##drag", std::max(ImGui::CalcItemWidth() - 2 * ImGui::GetFrameHeight(), 1.0f), true});
    float dragged = value;
    changed = ImGui::DragFloat("##drag", &dragged, params.speed, params.min, params.max,
                               AppendUnit("%.2f", params.unit).c_str());
    // ReadThousands comes first so that || can't skip it. Store is needed because DragFloat's
    // bounds don't hold for a typed number.
    changed = (ReadThousands(dragged) || changed) && Store(value, dragged, params.min, params.max);
  }
  if (const int steps = DrawSteps()) {
    const float step = std::max(params.speed, 0.0001f) * static_cast<float>(steps);
    // A value outside the bounds is first brought to the nearest one: with a maximum of 10, a step
    // of 0.1 down from 15 gives 9.9, not 10.
    changed |= Store(value, std::clamp(value, params.min, params.max) + step, params.min, params.max);
  }
  return changed;
}

bool DrawPercentageSlider(PercentageSliderParams&& params) {
  int percent = ToWholePercent(*params.value);
  // 0.537 is shown as 53 and keeps its fraction until the user picks another percentage.
  if (!DrawIntSlider({.label = params.label, .value = &percent, .min = 0, .max = 100, .unit = "%%"})) return false;
  *params.value = static_cast<float>(percent) / 100;
  return true;
}

bool DrawCheckbox(CheckboxParams&& params) {
  const bool changed = ImGui::Checkbox(params.label, params.value);
  SetTooltipIfAny(params.tooltip);
  return changed;
}

bool DrawRGB(RGBParams&& params) {
  const ScopedId id(params.label);
  // As on a paint chart.
  std::array<float, 3> shown;
  std::transform(params.value, params.value + 3, shown.begin(),
                 [](float linear) { return cgmath::EncodeSrgb(linear); });
  // Returns before writing, or the trip through the curve and back could shift the value a little
  // in every frame.
  if (!ImGui::ColorEdit3("##", shown.data())) return false;
  std::ranges::transform(shown, params.value, [](float encoded) { return cgmath::DecodeSrgb(encoded); });
  return true;
}

bool DrawColorTemperatureSlider(ColorTemperatureSliderParams&& params) {
  constexpr int kMin = static_cast<int>(kKelvinRange.minimum);
  constexpr int kMax = static_cast<int>(kKelvinRange.maximum);

  const ScopedId id(params.label);
  int& kelvin = *params.value;
  const SliderRowLayout layout = CalcSliderRowLayout(false);
  bool dragged = false;
  if (layout.slider_width > 0) {
    const std::optional<float> position = DragSliderTrack("##slider", layout.slider_width);
    dragged = position && Store(kelvin, std::lerp(kMin, kMax, *position), kMin, kMax);
    // Asks about the last item, so it must directly follow the track. Rows scrolled out of view
    // skip the 100 rectangles.
    if (ImGui::IsItemVisible()) {
      RenderBlackbodyTrack();
      RenderSliderGrab((static_cast<float>(kelvin) - kMin) / (kMax - kMin));
    }
    ImGui::SameLine();
  }
  // The box is the left operand because || would leave it undrawn while the track is dragged.
  return DrawValueBox(kelvin, kMin, kMax, "K", layout.value_width, false) || dragged;
}

// The float nearest to 0.53 gives about 52.999997; the added 0.001 lifts that over 53 before the
// truncation.
int ToWholePercent(float fraction) { return ToWholeNumber(fraction * 100.0 + 0.001); }

// Both int limits are exact as doubles, so the clamped value can be cast. NaN would pass the clamp
// and is caught first.
int ToWholeNumber(double value) {
  return std::isnan(value) ? 0 : static_cast<int>(std::clamp<double>(value, INT_MIN, INT_MAX));
}

}  // namespace gui
