/*
 * The constructor splits the draw list into two layers and opens two nested groups, and the
 * destructor closes them in reverse order. The inner group measures the items, the outer one makes
 * the whole card a single item for the surrounding layout.
 */
#include "widgets/Card.h"

#include <imgui_internal.h>

#include <algorithm>

namespace gui {
namespace {

enum Layer { kBox, kItems, kLayerCount };

// Where items end that take the available width.
void MoveRightEdge(float distance) {
  ImGuiWindow* window = ImGui::GetCurrentWindow();
  window->ContentRegionRect.Max.x += distance;
  window->WorkRect.Max.x += distance;
}

}  // namespace

Card::Card(const CardStyle& style)
    : style_(style), corner_(ImGui::GetCursorScreenPos()), width_(std::max(ImGui::GetContentRegionAvail().x, 1.0f)) {
  // The box is drawn last, when its height is known, but lies behind the items.
  layers_.Split(ImGui::GetWindowDrawList(), kLayerCount);
  layers_.SetCurrentChannel(ImGui::GetWindowDrawList(), kItems);

  ImGui::BeginGroup();
  ImGui::SetCursorScreenPos({corner_.x + style_.padding.x, corner_.y + style_.padding.y});
  ImGui::BeginGroup();
  // The cursor gives the left and top padding; the right needs a narrower content region, which
  // the destructor widens by the same amount.
  MoveRightEdge(-style_.padding.x);
}

Card::~Card() {
  MoveRightEdge(style_.padding.x);
  ImGui::EndGroup();
  const ImVec2 end(corner_.x + width_, ImGui::GetItemRectMax().y + style_.padding.y);
  // The outer group takes its size from this position, so it must be set before EndGroup to
  // include the padding.
  ImGui::GetCurrentWindow()->DC.CursorMaxPos = end;
  ImGui::EndGroup();

  ImDrawList* canvas = ImGui::GetWindowDrawList();
  layers_.SetCurrentChannel(canvas, kBox);
  canvas->AddRectFilled(corner_, end, style_.background, style_.rounding);
  if (style_.border_size > 0) canvas->AddRect(corner_, end, style_.border, style_.rounding, 0, style_.border_size);
  layers_.Merge(canvas);
}

}  // namespace gui
