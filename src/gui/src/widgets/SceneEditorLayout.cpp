/*
 * Builds an editor page out of cards and rows. A section opens its card when it is constructed and
 * closes it when it is destroyed, so the rows added in between land inside; the layout itself
 * holds just the counter that numbers the sections. Sliders, drags and colors go through AddRow,
 * which puts a label above the control, while checkboxes and enum selectors get their parameters
 * whole and share only the gap at the end.
 */
#include "widgets/SceneEditorLayout.h"

#include <imgui_internal.h>

#include <algorithm>
#include <utility>

#include "style/Colors.h"
#include "style/Scaled.h"
#include "style/Style.h"
#include "widgets/ReadOnlyFields.h"
#include "widgets/Text.h"

namespace gui {
namespace {

// Takes the result of the drawing as its argument, so the control is already there when the gap is
// added below it.
bool EndRow(bool changed) {
  ImGui::Spacing();
  return changed;
}

template <class Params>
bool AddRow(Params&& params, bool (*draw)(Params&&)) {
  // The label is drawn before the parameters are moved on to `draw`.
  DrawLabel(params.label, params.tooltip);
  // A tiny negative width means up to the right edge. It holds for one item only, so the control
  // has to come next.
  ImGui::SetNextItemWidth(-FLT_MIN);
  return EndRow(draw(std::forward<Params>(params)));
}

void DrawCollapsibleHeader(const char* title, bool& open) {
  const ImGuiStyle& style = ImGui::GetStyle();
  ImGui::PushFont(GetFont(FontFace::kHeader));
  // Taken before the button, which moves the cursor on; arrow and title are painted over the
  // button from here.
  const ImVec2 corner = ImGui::GetCursorScreenPos();
  // Dear ImGui asserts that an invisible button has a size, hence at least 1. The click flips
  // `open` before the arrow is drawn, so it shows in the same frame.
  if (ImGui::InvisibleButton("##header", {std::max(ImGui::GetContentRegionAvail().x, 1.0f), ImGui::GetFrameHeight()})) {
    open = !open;
  }
  const ImU32 color = ImGui::GetColorU32(ImGui::IsItemActive()    ? colors::kAccent
                                         : ImGui::IsItemHovered() ? colors::kAccentHovered
                                                                  : colors::kText);
  const float size = ImGui::GetFontSize();
  const float y = corner.y + style.FramePadding.y;
  ImDrawList* canvas = ImGui::GetWindowDrawList();
  ImGui::RenderArrow(canvas, {corner.x, y + size * 0.1f}, color, open ? ImGuiDir_Down : ImGuiDir_Right, 0.8f);
  canvas->AddText({corner.x + size + style.ItemSpacing.x, y}, color, title);
  ImGui::PopFont();
  if (open) DrawHeaderRule();
}

}  // namespace

// The id is the section's place on the page, 0 for the first, and it keeps equal names such as
// "##header" in different sections apart.
SceneEditorLayout::Section::Section(SceneEditorLayout& layout, const char* title) : id_(layout.section_count_) {
  if (layout.section_count_++ == 0) ImGui::Spacing();
  card_.emplace(CardStyle{.background = colors::kSection, .border_size = 0});
  if (title) DrawHeader(title);
}

SceneEditorLayout::Section::~Section() {
  // The card is closed by hand, as members are destroyed only after this body and the gap would
  // otherwise fall inside it.
  card_.reset();
  ImGui::Spacing();
}

SceneEditorLayout::CollapsibleSection::CollapsibleSection(SceneEditorLayout& layout, const char* title, bool& open)
    : section_(layout) {
  // The section is built without a title, so this header is the only one in its card.
  DrawCollapsibleHeader(title, open);
}

void SceneEditorLayout::AddHeader(const char* text) {
  ImGui::Spacing();
  ImGui::Spacing();
  DrawHeader(text);
}

void SceneEditorLayout::AddImmutableText(const char* label, const std::string& text, const char* tooltip) {
  AddLabel(label, tooltip);
  DrawReadOnlyTextBox(text);
}

void SceneEditorLayout::AddLabel(const char* label, const char* tooltip) {
  DrawLabel(label, tooltip);
  ImGui::SetNextItemWidth(-FLT_MIN);
}

void SceneEditorLayout::AddSpacing(float height) {
  if (height <= 0) return ImGui::Spacing();
  ImGui::Dummy({0, Scaled(height)});
}

bool SceneEditorLayout::AddFloatSlider(FloatSliderParams&& params) {
  return AddRow(std::move(params), DrawFloatSlider);
}

bool SceneEditorLayout::AddFloatDrag(FloatDragParams&& params) { return AddRow(std::move(params), DrawFloatDrag); }

bool SceneEditorLayout::AddPercentageSlider(PercentageSliderParams&& params) {
  return AddRow(std::move(params), DrawPercentageSlider);
}

bool SceneEditorLayout::AddIntSlider(IntSliderParams&& params) { return AddRow(std::move(params), DrawIntSlider); }

bool SceneEditorLayout::AddColorTemperatureSlider(ColorTemperatureSliderParams&& params) {
  return AddRow(std::move(params), DrawColorTemperatureSlider);
}

bool SceneEditorLayout::AddRGB(RGBParams&& params) { return AddRow(std::move(params), DrawRGB); }

bool SceneEditorLayout::AddBool(CheckboxParams&& params) { return EndRow(DrawCheckbox(std::move(params))); }

bool SceneEditorLayout::AddSegmentedControl(const EnumSelectorParams& params) {
  return EndRow(DrawSegmentedControl(params));
}

bool SceneEditorLayout::AddCombo(const EnumSelectorParams& params) { return EndRow(DrawEnumCombo(params)); }

bool SceneEditorLayout::AddRadioGroup(const EnumSelectorParams& params) { return EndRow(DrawEnumRadioGroup(params)); }

}  // namespace gui
