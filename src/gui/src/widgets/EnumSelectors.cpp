/*
 * The selectors share one set of parameters: a list of options and an untyped pointer to the
 * edited variable. They ask the pointer which option is in use and write a chosen one back through
 * it at once, so the caller needs to act only on the returned flag.
 */
#include "widgets/EnumSelectors.h"

#include <imgui_internal.h>

#include <algorithm>
#include <cmath>

#include "style/Colors.h"
#include "style/Scopes.h"
#include "widgets/Buttons.h"
#include "widgets/Text.h"

namespace gui {
namespace {

// Only the corners of the whole grid are round.
ImDrawFlags GetSegmentCorners(int index, int count, int columns) {
  // With 5 options in 3 columns, index 2 ends the top row and gets the top right corner, 3 gets
  // the bottom left and 4 the bottom right. A single option gets all four.
  const bool top = index < columns;
  const bool bottom = index / columns == (count - 1) / columns;
  const bool first = index % columns == 0;
  const bool last = index % columns == columns - 1 || index == count - 1;
  ImDrawFlags corners = 0;
  if (top && first) corners |= ImDrawFlags_RoundCornersTopLeft;
  if (top && last) corners |= ImDrawFlags_RoundCornersTopRight;
  if (bottom && first) corners |= ImDrawFlags_RoundCornersBottomLeft;
  if (bottom && last) corners |= ImDrawFlags_RoundCornersBottomRight;
  // Zero would make ImGui round all corners, so a segment inside the grid must ask for none
  // explicitly.
  return corners ? corners : ImDrawFlags_RoundCornersNone;
}

// Returns whether it was pressed.
bool DrawSegment(const char* label, bool selected, float width, ImDrawFlags corners) {
  // ImGui doesn't accept an invisible button of zero width, hence the lower bound.
  const bool pressed =
      ImGui::InvisibleButton("btn", {std::max(width, 1.0f), ImGui::GetFrameHeight()}, ImGuiButtonFlags_PressedOnClick);
  if (!ImGui::IsItemVisible()) return pressed;

  const bool hovered = ImGui::IsItemHovered();
  // A pressed segment is accented before its value is stored, so the click shows in this very
  // frame.
  const bool accented = selected || pressed;
  const ImU32 background =
      accented ? ImGui::GetColorU32(hovered && !ImGui::IsItemActive() ? colors::kAccentHovered : colors::kAccent)
               : ImGui::GetColorU32(hovered ? ImGuiCol_ButtonHovered : ImGuiCol_Button);
  const ImRect box(ImGui::GetItemRectMin(), ImGui::GetItemRectMax());
  ImGui::GetWindowDrawList()->AddRectFilled(box.Min, box.Max, background, ImGui::GetStyle().FrameRounding, corners);
  ImGui::RenderNavHighlight(box, ImGui::GetItemID());
  const ScopedColors text{{ImGuiCol_Text, accented ? colors::kTextOnAccent : colors::kText}};
  ImGui::RenderTextClipped(box.Min, box.Max, label, nullptr, nullptr, {0.5f, 0.5f}, &box);
  return pressed;
}

}  // namespace

bool DrawSegmentedControl(const EnumSelectorParams& params) {
  const ScopedId id(params.label);
  const int count = static_cast<int>(params.options.size());
  float widest = 1;
  for (const EnumOption& option : params.options) widest = std::max(widest, GetButtonWidth(option.label));
  const float width = ImGui::GetContentRegionAvail().x;
  // A width of 300 with a widest label of 80 gives 3 columns. The lower bound of 1 covers a very
  // narrow region and an empty list, and keeps the divisions by `columns` valid.
  const int columns = std::max(std::min(static_cast<int>(width / widest), count), 1);

  bool changed = false;
  ImGui::BeginGroup();
  ImGui::PushStyleVar(ImGuiStyleVar_ItemSpacing, {0, 0});
  for (int i = 0; i < count; ++i) {
    const EnumOption& option = params.options[static_cast<std::size_t>(i)];
    const int column = i % columns;
    if (column != 0) ImGui::SameLine();
    const ScopedId option_id(i);
    const bool selected = params.value.Holds(option);
    // A last row of fewer buttons is as wide as the others. Edges lie on whole pixels, so that no seam shows.
    const float share = width / static_cast<float>(std::min(columns, count - (i - column)));
    const float left = std::round(share * static_cast<float>(column));
    // This is the same sum as the next button's left edge. A width of 100 in 3 columns gives edges
    // 0, 33, 67 and 100, so the widths differ by a pixel but leave no gap.
    const float right = std::round(share * static_cast<float>(column + 1));
    const bool pressed = DrawSegment(option.label, selected, right - left, GetSegmentCorners(i, count, columns));
    if (!pressed || selected) continue;
    params.value.Store(option);
    changed = true;
  }
  ImGui::PopStyleVar();
  ImGui::EndGroup();
  // The closed group counts as the last item, so the tooltip covers all the segments.
  SetTooltipIfAny(params.tooltip);
  return changed;
}

bool DrawEnumCombo(const EnumSelectorParams& params) {
  const ScopedId id(params.label);
  DrawLabel(params.label, params.tooltip);
  const auto current =
      std::ranges::find_if(params.options, [&](const EnumOption& option) { return params.value.Holds(option); });
  ImGui::SetNextItemWidth(-FLT_MIN);
  // A value that matches no option leaves the preview blank, and the variable is untouched until
  // the user picks one.
  const char* preview = current == params.options.end() ? nullptr : current->label;
  const ScopedColors rows = UseRowColors();
  if (!ImGui::BeginCombo("##EnumIn", preview, ImGuiComboFlags_HeightLarge)) return false;

  bool changed = false;
  for (const EnumOption& option : params.options) {
    const bool selected = params.value.Holds(option);
    if (ImGui::Selectable(option.label, selected) && !selected) {
      params.value.Store(option);
      changed = true;
    }
    // Brings the option in use into view and focus when the list opens.
    if (selected) ImGui::SetItemDefaultFocus();
  }
  ImGui::EndCombo();
  return changed;
}

bool DrawEnumRadioGroup(const EnumSelectorParams& params) {
  const ScopedId id(params.label);
  DrawLabel(params.label, params.tooltip);
  // The room a radio button needs besides its text: a circle as wide as a frame is high, and the
  // gap after it.
  const float circle = ImGui::GetFrameHeight() + ImGui::GetStyle().ItemInnerSpacing.x;
  bool clicked = false;
  for (const EnumOption& option : params.options) {
    // The first option always starts the line under the label; the others join the previous one if
    // they fit.
    if (&option != params.options.data()) SameLineIfFits(circle + ImGui::CalcTextSize(option.label).x);
    if (!ImGui::RadioButton(option.label, params.value.Holds(option))) continue;
    params.value.Store(option);
    clicked = true;
  }
  return clicked;
}

}  // namespace gui
