#include "scene_editor/ScrollRegion.h"

#include <imgui_internal.h>

#include <algorithm>

#include "style/ImGui.h"

namespace gui {

ScrollRegion::ScrollRegion(const char* id) {
  const ImVec2 room = ImGui::GetContentRegionAvail();
  const float width = std::max(room.x, 1.0f);
  // In a very low window the whole page scrolls, too.
  const float height = std::max(room.y, 4 * ImGui::GetFrameHeight());
  // The window clips what lies in its margin.
  const ImRect window = ImGui::GetCurrentWindow()->InnerRect;
  ImGui::PushClipRect(window.Min, window.Max, false);
  ImGui::SetNextWindowContentSize({width, 0});
  visible_ = ImGui::BeginChild(id, {width + ImGui::GetStyle().ScrollbarSize, height});
}

ScrollRegion::~ScrollRegion() {
  // A drag may hide rows. At the end of the page, the rest would slide down from under the pointer.
  if (ImGui::IsAnyItemActive() && ImGui::IsMouseDown(ImGuiMouseButton_Left) && ImGui::GetScrollY() > 0) {
    ImGui::SetCursorPosY(ImGui::GetScrollY() + ImGui::GetWindowHeight());
  }
  ImGui::EndChild();
  ImGui::PopClipRect();
  // The scroll bar is no reason for the window to scroll sideways.
  ImGuiWindow* window = ImGui::GetCurrentWindow();
  window->DC.CursorMaxPos.x = std::min(window->DC.CursorMaxPos.x, window->WorkRect.Max.x);
}

}  // namespace gui
