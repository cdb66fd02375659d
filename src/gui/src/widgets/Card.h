#pragma once

#include <imgui.h>

namespace gui {

struct CardStyle {
  ImU32 background = IM_COL32_BLACK_TRANS;
  ImU32 border = ImGui::GetColorU32(ImGuiCol_Border);
  float border_size = 1;
  ImVec2 padding = ImGui::GetStyle().WindowPadding;
  float rounding = ImGui::GetStyle().FrameRounding;
};

// A box of the available width around the items that are drawn during its life. A child window learns its height one
// frame late, and nested ones a frame for each level; a card has it at once, so nothing jumps when a row comes or goes.
class Card {
 public:
  explicit Card(const CardStyle& style = {});
  Card(const Card&) = delete;
  ~Card();

 private:
  CardStyle style_;
  ImVec2 corner_;
  float width_;
  ImDrawListSplitter layers_;
};

}  // namespace gui
