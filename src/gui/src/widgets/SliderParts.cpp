/*
 * Supplies the arithmetic, the layout and the painting of a slider row. DragSliderTrack submits an
 * invisible item and turns the mouse into a position from 0 to 1, which the two conversion
 * functions translate to and from a value. The painting functions and the readers of typed text
 * work on the last item, so they have to run before another one is submitted. A ScopedValueField
 * paints the box first, lets the input draw over it without a frame of its own, and adds the focus
 * outline at the end.
 */
#include "widgets/SliderParts.h"

#define IMGUI_DEFINE_MATH_OPERATORS
#include <imgui_internal.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <type_traits>
#include <utility>

#include "style/Colors.h"

namespace gui::detail {
namespace {

constexpr float kLinearShare = 0.05f;

constexpr ImU32 kTrack = IM_COL32(56, 58, 61, 255);
constexpr ImU32 kTrackHighlighted = IM_COL32(68, 71, 74, 255);
constexpr ImU32 kTrackFill = IM_COL32(151, 139, 119, 255);
constexpr ImU32 kGrab = IM_COL32(200, 196, 190, 255);
constexpr ImU32 kGrabOutline = IM_COL32(0, 0, 0, 90);
constexpr ImU32 kFocusOutline = IM_COL32(255, 147, 6, 90);
constexpr ImU32 kDivider = IM_COL32(0, 0, 0, 70);

// Reads the flags in force now, not those of the last item, so it also works before an item is
// submitted.
bool IsDisabled() { return GImGui->CurrentItemFlags & ImGuiItemFlags_Disabled; }
bool IsItemHighlighted() { return ImGui::IsItemActive() || ImGui::IsItemHovered(); }
// Dear ImGui hides the highlight while the mouse is in use, so a click leaves no outline behind.
bool HasVisibleFocus() { return ImGui::IsItemFocused() && !GImGui->NavDisableHighlight; }

void RenderFocusOutline(const ImVec2& min, const ImVec2& max, ImDrawFlags corners) {
  ImGui::GetWindowDrawList()->AddRect(min, max, ImGui::GetColorU32(kFocusOutline), ImGui::GetStyle().FrameRounding,
                                      corners);
}

// A value that is no number stands at the left end.
float GetGrabX(float position) {
  const float radius = SliderGrabRadius();
  const float share = position > 0 ? std::min(position, 1.0f) : 0;
  // The center stays one radius away from both ends, so the grab never hangs over. With a width of
  // 200 and a radius of 7, position 0.5 lies at 7 + 0.5 * 186 = 100.
  return ImGui::GetItemRectMin().x + radius + share * (ImGui::GetItemRectSize().x - 2 * radius);
}

bool DrawStepButton(const char* name, const char* glyph, ImDrawFlags corners) {
  ImGui::SameLine(0, 0);
  ImGuiWindow* window = ImGui::GetCurrentWindow();
  if (window->SkipItems) return false;

  const ImGuiStyle& style = ImGui::GetStyle();
  const ImGuiID id = window->GetID(name);
  const float side = ImGui::GetFrameHeight();
  const ImRect box(window->DC.CursorPos, window->DC.CursorPos + ImVec2(side, side));
  ImGui::ItemSize(box, style.FramePadding.y);
  if (!ImGui::ItemAdd(box, id)) return false;
  bool hovered = false;
  bool held = false;
  // With the repeat flag this is true again and again while the button is held, so each such frame
  // counts as a step.
  const bool pressed = ImGui::ButtonBehavior(box, id, &hovered, &held, ImGuiButtonFlags_Repeat);

  if (hovered || held) {
    const ImU32 color = ImGui::GetColorU32(held ? ImGuiCol_ButtonActive : ImGuiCol_ButtonHovered);
    window->DrawList->AddRectFilled(box.Min, box.Max, color, style.FrameRounding, corners);
  }
  window->DrawList->AddRectFilled(box.Min, {box.Min.x + 1, box.Max.y}, ImGui::GetColorU32(kDivider));
  if (HasVisibleFocus()) RenderFocusOutline(box.Min, box.Max, corners);
  ImGui::PushStyleColor(ImGuiCol_Text, hovered || held ? colors::kText : colors::kSecondaryText);
  ImGui::RenderTextClipped(box.Min, box.Max, glyph, nullptr, nullptr, {0.5f, 0.5f}, &box);
  ImGui::PopStyleColor();
  return pressed;
}

// Without the points between thousands. A whole number has them before each three digits.
std::string RemoveSeparators(std::string text, bool is_whole) {
  const std::size_t last = text.rfind('.');
  if (last == std::string::npos) return text;
  const std::size_t end = std::min(text.find_first_not_of("0123456789", last + 1), text.size());
  // A length of 4 is the point and three digits. For a whole number the last point is then a
  // separator too: "1.920" becomes "1920", but "1.5" stays. For other numbers the last point
  // always starts the fraction: "1.234.5" becomes "1234.5".
  const bool has_fraction = !is_whole || end - last != 4;
  std::string digits = text.substr(0, last);
  std::erase(digits, '.');
  return digits + text.substr(has_fraction ? last : last + 1);
}

template <class T>
bool ReadThousandsOf(T& number) {
  const ImGuiInputTextState* input = ImGui::GetInputTextState(ImGui::GetItemID());
  // An item can be active without being typed in, for example while it is dragged, so
  // WantTextInput is asked as well. The deactivated case takes in the frame in which the typing
  // ends.
  const bool is_typed = ImGui::GetIO().WantTextInput && (ImGui::IsItemActive() || ImGui::IsItemDeactivated());
  if (!input || !is_typed) return false;

  // Narrows each wide character to a char. Digits and points survive that, and strtod stops at a
  // unit behind them.
  const std::string text(input->TextW.begin(), input->TextW.begin() + input->CurLenW);
  const std::string digits = RemoveSeparators(text, std::is_integral_v<T>);
  if (digits == text) return false;
  const double read = std::strtod(digits.c_str(), nullptr);
  const T corrected =
      static_cast<T>(std::clamp<double>(read, std::numeric_limits<T>::lowest(), std::numeric_limits<T>::max()));
  return std::exchange(number, corrected) != corrected;
}

}  // namespace

// Needs 0 < min < max, for the logarithms and the divisions. With a range of 1 to 100, 0.5 stands
// at 0.5 / 1 * 0.05 = 0.025 and 10 at 0.05 + 0.95 * 1 / 2 = 0.525. A value above `max` gives more
// than 1, which GetGrabX cuts off.
float ValueToSliderPosition(float value, float min, float max) {
  if (value <= 0) return 0;
  if (value <= min) return value / min * kLinearShare;
  const float decades = std::log10(max) - std::log10(min);
  return kLinearShare + (1 - kLinearShare) * (std::log10(value) - std::log10(min)) / decades;
}

float SliderPositionToValue(float position, float min, float max) {
  if (position <= 0) return 0;
  if (position <= kLinearShare) return position / kLinearShare * min;
  // Undoes the logarithmic branch above: 0.525 is halfway between the logarithms 0 and 2, which
  // gives 10.
  return std::pow(10.0f, std::lerp(std::log10(min), std::log10(max), (position - kLinearShare) / (1 - kLinearShare)));
}

// Twice a whole number, so half the height is whole as well and the track lies evenly around its
// middle.
float SliderTrackHeight() { return 2 * std::max(1.0f, std::round(ImGui::GetFontSize() * 0.125f)); }
float SliderGrabRadius() { return std::floor(ImGui::GetFontSize() * 0.45f); }

SliderRowLayout CalcSliderRowLayout(const SliderRowMetrics& metrics) {
  const float room = metrics.available_width - metrics.buttons_width;
  // Take buttons of 40, a gap of 8, a value box of 80 but at least 48, and a track of at least 56.
  // A width of 300 leaves room for 260: box 80, track 172. A width of 160 leaves 120: box 56,
  // track 56. A width of 140 leaves 100, where the box would shrink to 36, so the track goes and
  // the box gets all 100.
  const float value_width = std::min(metrics.value_width, room - metrics.gap - metrics.min_slider_width);
  if (value_width < metrics.min_value_width) return {0, std::max(room, 1.0f)};
  return {room - metrics.gap - value_width, value_width};
}

SliderRowLayout CalcSliderRowLayout(bool has_step_buttons) {
  const float buttons = has_step_buttons ? 2 * ImGui::GetFrameHeight() : 0;
  return CalcSliderRowLayout({.available_width = ImGui::CalcItemWidth(),
                              .value_width = 5 * ImGui::GetFontSize(),
                              .min_value_width = 3 * ImGui::GetFontSize(),
                              .min_slider_width = 8 * SliderGrabRadius(),
                              .buttons_width = buttons,
                              .gap = ImGui::GetStyle().ItemSpacing.x});
}

std::optional<float> DragSliderTrack(const char* id, float width) {
  // The keyboard has the value box and the buttons.
  ImGui::PushItemFlag(ImGuiItemFlags_NoNav, true);
  ImGui::InvisibleButton(id, {width, ImGui::GetFrameHeight()});
  ImGui::PopItemFlag();

  const ImGuiIO& io = ImGui::GetIO();
  // The press counts by itself, so a click on the track moves the grab there without a drag.
  const bool moved = ImGui::IsItemActivated() || (ImGui::IsItemActive() && io.MouseDelta.x != 0);
  if (!moved || !ImGui::IsMousePosValid()) return std::nullopt;
  const float radius = SliderGrabRadius();
  const float length = std::max(width - 2 * radius, 1.0f);
  // The inverse of GetGrabX, with the same radius at both ends, so the center of the grab ends up
  // under the pointer.
  return std::clamp((io.MousePos.x - ImGui::GetItemRectMin().x - radius) / length, 0.0f, 1.0f);
}

TrackRect SliderTrackRect() {
  const float middle = ImGui::GetItemRectMin().y + std::floor(ImGui::GetFrameHeight() / 2);
  const float half = SliderTrackHeight() / 2;
  return {{ImGui::GetItemRectMin().x, middle - half}, {ImGui::GetItemRectMax().x, middle + half}};
}

void RenderSliderTrack(float position) {
  if (!ImGui::IsItemVisible()) return;
  const TrackRect track = SliderTrackRect();
  const float rounding = SliderTrackHeight() / 2;
  ImDrawList& canvas = *ImGui::GetWindowDrawList();
  canvas.AddRectFilled(track.min, track.max, ImGui::GetColorU32(IsItemHighlighted() ? kTrackHighlighted : kTrack),
                       rounding);
  // Even at 0 GetGrabX lies one radius from the left end, so without this test a fill would be
  // drawn up to there.
  if (position > 0.001f) {
    canvas.AddRectFilled(track.min, {GetGrabX(position), track.max.y}, ImGui::GetColorU32(kTrackFill), rounding);
  }
  RenderSliderGrab(position);
}

void RenderSliderGrab(float position) {
  const TrackRect track = SliderTrackRect();
  const ImVec2 center(GetGrabX(position), (track.min.y + track.max.y) / 2);
  ImDrawList& canvas = *ImGui::GetWindowDrawList();
  // A disabled grab is translucent, and the track would show through it.
  if (IsDisabled()) canvas.AddCircleFilled(center, SliderGrabRadius(), colors::kSection);
  canvas.AddCircleFilled(center, SliderGrabRadius(), ImGui::GetColorU32(IsItemHighlighted() ? colors::kText : kGrab));
  canvas.AddCircle(center, SliderGrabRadius(), ImGui::GetColorU32(kGrabOutline));
}

ScopedValueField::ScopedValueField(const ValueFieldParams& params)
    : min_(ImGui::GetCursorScreenPos()),
      max_(min_ + ImVec2(params.width, ImGui::GetFrameHeight())),
      corners_(params.has_step_buttons ? ImDrawFlags_RoundCornersLeft : ImDrawFlags_RoundCornersAll) {
  const float rounding = ImGui::GetStyle().FrameRounding;
  const float buttons = params.has_step_buttons ? 2 * ImGui::GetFrameHeight() : 0;
  ImDrawList& canvas = *ImGui::GetWindowDrawList();
  // One background reaches under the step buttons that are yet to come, so box and buttons look
  // like a single field.
  canvas.AddRectFilled(min_, max_ + ImVec2(buttons, 0), ImGui::GetColorU32(ImGuiCol_FrameBg), rounding);

  // The input is yet to come, so only the last frame knows whether it is hovered.
  const ImGuiID id = ImGui::GetID(params.id);
  if (!IsDisabled() && (GImGui->HoveredIdPreviousFrame == id || GImGui->ActiveId == id)) {
    canvas.AddRectFilled(min_, max_, ImGui::GetColorU32(ImGuiCol_FrameBgHovered), rounding, corners_);
  }

  ImGui::SetNextItemWidth(params.width);
  for (const ImGuiCol index :
       {ImGuiCol_FrameBg, ImGuiCol_FrameBgHovered, ImGuiCol_FrameBgActive, ImGuiCol_NavHighlight}) {
    // The input's own frame and highlight would cover what is painted here, so they become
    // transparent. The destructor pops exactly these four colors.
    ImGui::PushStyleColor(index, IM_COL32_BLACK_TRANS);
  }
}

ScopedValueField::~ScopedValueField() {
  ImGui::PopStyleColor(4);
  // Asks about the last item, so the field has to end right after its input and before the step
  // buttons.
  if (ImGui::IsItemActive() || HasVisibleFocus()) RenderFocusOutline(min_, max_, corners_);
}

bool WasTextEdited() {
  const ImGuiInputTextState* state = ImGui::GetInputTextState(ImGui::GetItemID());
  return state && state->Edited;
}

bool ReadThousands(int& number) { return ReadThousandsOf(number); }
bool ReadThousands(float& number) { return ReadThousandsOf(number); }

int DrawStepButtons() {
  // Tab goes from value to value.
  ImGui::PushAllowKeyboardFocus(false);
  // Both results are stored first, so both buttons are drawn even when one is pressed.
  const bool decrement = DrawStepButton("##decrement", "\uE11D", ImDrawFlags_RoundCornersNone);
  const bool increment = DrawStepButton("##increment", "\uE13F", ImDrawFlags_RoundCornersRight);
  ImGui::PopAllowKeyboardFocus();
  return increment ? 1 : decrement ? -1 : 0;
}

std::string AppendUnit(const char* format, const char* unit) {
  // The unit becomes part of a printf format, so a percent sign in it has to be written as "%%".
  return unit ? std::string(format) + ' ' + unit : format;
}

}  // namespace gui::detail
