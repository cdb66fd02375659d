/*
 * Lays out labelled controls in two-column tables that open with the first row and stay open for
 * the rows after it. Headers, separators and wide rows close the table, since they span both
 * columns, and the next row opens a new one. The read-only methods show copies or text, while the
 * free functions at the end edit the caller's variable and return whether it changed. Both kinds
 * go through DrawRow with a callback that draws the control.
 */
#include "widgets/ImTwoColumnLayout.h"

#include <fmt/format.h>

#include <array>
#include <vector>

#include "style/ImGui.h"
#include "style/Scopes.h"
#include "widgets/ReadOnlyFields.h"
#include "widgets/SliderParts.h"
#include "widgets/Text.h"

namespace gui {
namespace {

// Carries the control's result out of the row's callback. If the row isn't drawn, the callback
// doesn't run and the result stays false.
template <class Draw>
bool DrawEditRow(ImTwoColumnLayout& layout, const char* label, const char* tooltip, const Draw& draw) {
  bool changed = false;
  layout.DrawRow(label, tooltip, [&] { changed = draw(); });
  return changed;
}

template <class T>
bool DrawSliderRow(ImTwoColumnLayout& layout, const char* label, T* values, int count, cgmath::Tuple2<T> range,
                   const char* tooltip, const char* unit) {
  // Any type but float is handed to ImGui as a signed 32-bit integer, so `T` must be one of these
  // two.
  constexpr bool kIsFloat = std::is_same_v<T, float>;
  return DrawEditRow(layout, label, tooltip, [&] {
    // The label is empty because the row has already pushed its own as the id. `values` must point
    // to `count` adjacent numbers, which share one range.
    bool changed =
        ImGui::SliderScalarN("", kIsFloat ? ImGuiDataType_Float : ImGuiDataType_S32, values, count, &range.x, &range.y,
                             detail::AppendUnit(kIsFloat ? "%.2f" : "%d", unit).c_str(), ImGuiSliderFlags_AlwaysClamp);
    // The slider has done its own clamping by now, so a value accepted here is clamped again: with
    // a range of 0 to 100, 1500 becomes 100. Sliders with several components skip this step.
    if (count == 1 && detail::ReadThousands(*values)) {
      *values = std::clamp(*values, range.x, range.y);
      changed = true;
    }
    SetSliderTooltip();
    return changed;
  });
}

}  // namespace

void ImTwoColumnLayout::DrawHeader(const char* text) {
  CloseTable();
  ImGui::SeparatorText(text);
}

void ImTwoColumnLayout::DrawSeparator() {
  CloseTable();
  ImGui::Separator();
}

void ImTwoColumnLayout::CloseTable() {
  // Makes the call harmless when no table is open, so a header can follow another header or come
  // first.
  if (!table_open_) return;
  ImGui::EndTable();
  table_open_ = false;
  ++table_count_;
}

bool ImTwoColumnLayout::BeginRow(const char* label, const char* tooltip) {
  if (!table_open_) {
    // Tables of one id would share the widths of their columns.
    if (!ImGui::BeginTable(fmt::format("##ImTwoColLayout{}", table_count_).c_str(), 2)) return false;
    // A fixed width from the layout keeps the labels of successive tables in line, while the
    // controls take the rest.
    ImGui::TableSetupColumn("##label", ImGuiTableColumnFlags_WidthFixed, label_width_);
    ImGui::TableSetupColumn("##control", ImGuiTableColumnFlags_WidthStretch);
    table_open_ = true;
  }
  ImGui::TableNextRow();
  ImGui::TableNextColumn();
  DrawLabel(label, tooltip);
  ImGui::TableNextColumn();
  // A tiny negative width makes the next control reach the right edge of its column.
  ImGui::SetNextItemWidth(-FLT_MIN);
  // Controls in different rows use the same short or empty ids, and the row's label tells them
  // apart. Rows with equal labels in one table would clash.
  ImGui::PushID(label);
  return true;
}

// Belongs only after a BeginRow that returned true, since the other path pushes no id. The table
// itself stays open for the next row.
void ImTwoColumnLayout::EndRow() { ImGui::PopID(); }

// Puts the control below its label across the full width. No id is pushed, so there is nothing to
// end afterwards.
void ImTwoColumnLayout::BeginWideRow(const char* label) {
  CloseTable();
  DrawLabel(label);
  ImGui::SetNextItemWidth(-FLT_MIN);
}

// The common path for read-only numbers, with as many fields side by side as the span has
// elements. ImGui wants a pointer it may write to, so it gets a copy and the caller's numbers
// can't change.
void ImTwoColumnLayout::DrawNumbers(const char* label, std::span<const double> numbers, const char* format,
                                    const char* tooltip) {
  DrawRow(label, tooltip, [&] {
    std::vector copy(numbers.begin(), numbers.end());
    const ScopedDisabled disabled;
    // The null steps leave out the plus and minus buttons.
    ImGui::InputScalarN("##v", ImGuiDataType_Double, copy.data(), static_cast<int>(copy.size()), nullptr, nullptr,
                        format);
  });
}

void ImTwoColumnLayout::DrawTextBox(const char* label, std::string_view text, const char* tooltip) {
  DrawRow(label, tooltip, [&] { DrawReadOnlyTextBox(text); });
}

void ImTwoColumnLayout::DrawTextBoxMultilineReadOnly(const char* label, const std::string& text, const char* tooltip) {
  DrawRow(label, tooltip, [&] { DrawReadOnlyMultilineTextBox(text); });
}

void ImTwoColumnLayout::DrawId(const char* label, std::int64_t id, const char* tooltip) {
  DrawRow(label, tooltip, [&] { DrawCopyableId(id); });
}

void ImTwoColumnLayout::DrawUuid(const char* label, util::UUID id, const char* tooltip) {
  DrawRow(label, tooltip, [&] { DrawCopyableId(id); });
}

void ImTwoColumnLayout::DrawPathReadOnly(const char* label, const util::Path& path, const char* tooltip) {
  DrawRow(label, tooltip, [&] { DrawImagePathField(path); });
}

void ImTwoColumnLayout::DrawSizeT(const char* label, std::size_t value, const char* tooltip) {
  DrawTextBox(label, std::to_string(value), tooltip);
}

void ImTwoColumnLayout::DrawIntReadOnly(const char* label, int value, const char* tooltip) {
  DrawTextBox(label, std::to_string(value), tooltip);
}

// Widening to double keeps the value, but a long format shows the float's own rounding: 0.1f with
// "%.9f" reads 0.100000001.
void ImTwoColumnLayout::DrawFloatReadOnly(const char* label, float value, const char* format, const char* tooltip) {
  DrawDoubleReadOnly(label, value, format, tooltip);
}

// `values` must point to at least two floats; null isn't accepted.
void ImTwoColumnLayout::DrawFloat2ReadOnly(const char* label, const float* values, const char* format,
                                           const char* tooltip) {
  DrawDouble2ReadOnly(label, values[0], values[1], format, tooltip);
}

void ImTwoColumnLayout::DrawFloat3ReadOnly(const char* label, const float* values, const char* format,
                                           const char* tooltip) {
  // The temporary array lives until the call returns, which is long enough for the span made from
  // it. Three floats are read from `values`.
  DrawNumbers(label, std::array<double, 3>{values[0], values[1], values[2]}, format, tooltip);
}

void ImTwoColumnLayout::DrawDoubleReadOnly(const char* label, double value, const char* format, const char* tooltip) {
  DrawNumbers(label, std::array{value}, format, tooltip);
}

void ImTwoColumnLayout::DrawDouble2ReadOnly(const char* label, double a, double b, const char* format,
                                            const char* tooltip) {
  DrawNumbers(label, std::array{a, b}, format, tooltip);
}

void ImTwoColumnLayout::DrawColorReadOnly(const char* label, cgmath::RgbColor<float> color, const char* tooltip) {
  DrawRow(label, tooltip, [&] {
    const ScopedDisabled disabled;
    // `color` is a parameter of its own, so ImGui may write to it. It reads three adjacent floats
    // starting at `r`.
    ImGui::ColorEdit3("##c", &color.r);
  });
}

void ImTwoColumnLayout::DrawBoolReadOnly(const char* label, bool value, const char* tooltip) {
  DrawRow(label, tooltip, [&] {
    const ScopedDisabled disabled;
    // ImGui needs a writable bool, and the by-value parameter serves as one.
    ImGui::Checkbox("##b", &value);
  });
}

void ImTwoColumnLayout::DrawMatrixReadOnly(const char* label, const cgmath::Affine3d& transform) {
  BeginWideRow(label);
  DrawMatrix3x4ReadOnly(transform);
}

// Edits go straight into the caller's transform, unlike in the read-only variant.
bool ImTwoColumnLayout::DrawMatrix(const char* label, cgmath::Affine3d& transform) {
  BeginWideRow(label);
  return DrawMatrix3x4(transform);
}

// Refers to the item drawn last, so it has to follow the slider directly. EndTooltip may be called
// only when the tooltip was really begun.
void SetSliderTooltip() {
  if (!ImGui::BeginItemTooltip()) return;
  ImGui::BulletText("Left mouse button drag the value.");
  ImGui::BulletText("Ctrl + left mouse button click to edit the value.");
  ImGui::EndTooltip();
}

bool DrawBool(ImTwoColumnLayout& layout, const char* label, bool& value, const char* tooltip) {
  return DrawEditRow(layout, label, tooltip, [&] { return ImGui::Checkbox("", &value); });
}

bool DrawFloatDrag(ImTwoColumnLayout& layout, const char* label, float& value, cgmath::Tuple2<float> range,
                   const char* tooltip, const char* unit) {
  return DrawEditRow(layout, label, tooltip, [&] {
    // The speed is 0.1 per pixel, so dragging 50 pixels to the right adds 5. The clamp flag holds
    // typed values to the range as well.
    const bool changed = ImGui::DragFloat("", &value, 0.1f, range.x, range.y, detail::AppendUnit("%.2f", unit).c_str(),
                                          ImGuiSliderFlags_AlwaysClamp);
    SetSliderTooltip();
    return changed;
  });
}

bool DrawFloatSlider(ImTwoColumnLayout& layout, const char* label, float& value, cgmath::Tuple2<float> range,
                     const char* tooltip, const char* unit) {
  return DrawSliderRow(layout, label, &value, 1, range, tooltip, unit);
}

bool DrawFloat3Slider(ImTwoColumnLayout& layout, const char* label, cgmath::Tuple3<float>& value,
                      cgmath::Tuple2<float> range, const char* tooltip, const char* unit) {
  // Passes the address of the first component, so x, y and z must lie next to each other in
  // memory.
  return DrawSliderRow(layout, label, &value.x, 3, range, tooltip, unit);
}

bool DrawIntSlider(ImTwoColumnLayout& layout, const char* label, int& value, cgmath::Tuple2<int> range,
                   const char* tooltip, const char* unit) {
  return DrawSliderRow(layout, label, &value, 1, range, tooltip, unit);
}

bool DrawInt2Slider(ImTwoColumnLayout& layout, const char* label, cgmath::Tuple2<int>& value, cgmath::Tuple2<int> range,
                    const char* tooltip, const char* unit) {
  return DrawSliderRow(layout, label, &value.x, 2, range, tooltip, unit);
}

bool DrawStringInput(ImTwoColumnLayout& layout, const char* label, std::string& value,
                     std::span<const std::string> choices, const char* tooltip) {
  return DrawEditRow(layout, label, tooltip, [&] {
    // The current value needn't be among the choices: it is still shown in the closed box, and no
    // row is then marked. EndCombo is due only when BeginCombo returned true.
    if (!ImGui::BeginCombo("##StrIn", MakeLabel(value, "").c_str())) return false;
    bool changed = false;
    for (std::size_t i = 0; i < choices.size(); ++i) {
      const bool selected = choices[i] == value;
      // The index goes into the label's second part, so rows don't depend on their text alone.
      // Picking the value already in use isn't reported as a change.
      if (ImGui::Selectable(MakeLabel(choices[i], std::to_string(i)).c_str(), selected) && !selected) {
        value = choices[i];
        changed = true;
      }
      if (selected) ImGui::SetItemDefaultFocus();
    }
    ImGui::EndCombo();
    return changed;
  });
}

}  // namespace gui
