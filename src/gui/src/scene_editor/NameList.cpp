/*
 * Draws a list box that the constructor opens and the destructor closes. DrawRows and ScrollTo
 * both reckon with one fixed row height, so a taller row would upset clipping and scrolling alike.
 */
#include "scene_editor/NameList.h"

#include <algorithm>

#include "style/ImGui.h"
#include "widgets/Text.h"

namespace gui {

// Each row's height includes the spacing below it; the last row's is taken off again.
NameList::NameList(const char* id, float visible_rows)
    : colors_(UseRowColors()),
      open_(ImGui::BeginListBox(
          id, {-FLT_MIN, visible_rows * ImGui::GetTextLineHeightWithSpacing() + ImGui::GetStyle().FramePadding.y * 2 -
                             ImGui::GetStyle().ItemSpacing.y})) {}

NameList::~NameList() {
  // ImGui allows this call only after BeginListBox returned true.
  if (open_) ImGui::EndListBox();
}

void NameList::DrawRows(std::size_t count, const std::function<void(std::size_t)>& draw_row) const {
  ImGuiListClipper clipper;
  clipper.Begin(static_cast<int>(count), ImGui::GetTextLineHeightWithSpacing());
  while (clipper.Step()) {
    for (int row = clipper.DisplayStart; row < clipper.DisplayEnd; ++row) {
      const ScopedId id(row);
      draw_row(static_cast<std::size_t>(row));
    }
  }
}

void NameList::ScrollTo(std::size_t row) const {
  const float height = ImGui::GetTextLineHeightWithSpacing();
  const float top = static_cast<float>(row) * height;
  const bool in_sight = top >= ImGui::GetScrollY() && top + height <= ImGui::GetScrollY() + ImGui::GetWindowHeight();
  // Leaves two rows above: at a height of 20, row 10 scrolls to 160 and row 1 to 0.
  if (!in_sight) ImGui::SetScrollY(std::max(top - 2 * height, 0.0f));
}

std::string NameList::MakeRowLabel(std::string_view name) {
  return MakeLabel(Shorten(name, ImGui::GetContentRegionAvail().x), "Row");
}

}  // namespace gui
