#include "scene_editor/ScrollRegion.h"

#include <algorithm>

#include "style/ImGui.h"

namespace gui {

ScrollRegion::ScrollRegion(const char* id) {
  const ImVec2 room = ImGui::GetContentRegionAvail();
  const float width = std::max(room.x, 1.0f);
  // In a very low window the whole page scrolls, too.
  const float height = std::max(room.y, 4 * ImGui::GetFrameHeight());
  ImGui::SetNextWindowContentSize({width, 0});
  visible_ = ImGui::BeginChild(id, {width + ImGui::GetStyle().ScrollbarSize, height}, ImGuiChildFlags_None,
                               ImGuiWindowFlags_None);
}

ScrollRegion::~ScrollRegion() {
  // A drag may hide rows. At the end of the page, the rest would slide down from under the pointer.
  if (ImGui::IsAnyItemActive() && ImGui::IsMouseDown(ImGuiMouseButton_Left) && ImGui::GetScrollY() > 0) {
    ImGui::SetCursorPosY(ImGui::GetScrollY() + ImGui::GetWindowHeight());
  }
  ImGui::EndChild();
}

}  // namespace gui
