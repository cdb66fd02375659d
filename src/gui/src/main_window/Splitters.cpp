/*
 * Turns drags on the panel borders into new panel ratios. Each border gets its own thin window
 * without background, where ImGui's splitter behavior changes the panel's size in pixels.
 * DrawSplitters divides that size by the whole area, the same base that ComputePanelLayout
 * multiplies by.
 */
#include "main_window/Splitters.h"

#include "style/ImGui.h"

// After imgui.h.
#include <imgui_internal.h>

namespace gui {
namespace {

// The sizes of the panels before and after the splitter change together.
bool DrawSplitter(const char* window, const char* id, const cgmath::Rectangle<float>& place, ImGuiAxis axis,
                  float size_before, float& size_after) {
  // The splitter of a hidden panel has an empty rectangle, so it gets no window and the size stays
  // as it was.
  if (place.width <= 0 || place.height <= 0) return false;

  constexpr ImGuiWindowFlags kFlags =
      ImGuiWindowFlags_NoTitleBar | ImGuiWindowFlags_NoResize | ImGuiWindowFlags_NoMove | ImGuiWindowFlags_NoScrollbar |
      ImGuiWindowFlags_NoCollapse | ImGuiWindowFlags_NoBackground | ImGuiWindowFlags_NoSavedSettings |
      ImGuiWindowFlags_NoFocusOnAppearing | ImGuiWindowFlags_NoBringToFrontOnFocus | ImGuiWindowFlags_NoNav;
  ImGui::SetNextWindowPos({place.x, place.y});
  ImGui::SetNextWindowSize({place.width, place.height});
  // A larger window would lie over the panel beside it.
  ImGui::PushStyleVar(ImGuiStyleVar_WindowMinSize, {1, 1});
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {0, 0});
  ImGui::PushStyleVar(ImGuiStyleVar_WindowBorderSize, 0);
  ImGui::Begin(window, nullptr, kFlags);
  const ImRect box(place.x, place.y, place.x + place.width, place.y + place.height);
  // Only size_after reaches the caller. The viewport's new size is dropped, since the next layout
  // derives it from the ratio.
  const bool dragged = ImGui::SplitterBehavior(box, ImGui::GetID(id), axis, &size_before, &size_after, kMinPanelSize,
                                               kMinPanelSize, kSplitterThickness);
  ImGui::End();
  ImGui::PopStyleVar(3);
  return dragged;
}

}  // namespace

bool DrawSplitters(const PanelLayout& layout, float& right_panel_ratio, float& bottom_panel_ratio) {
  float right = layout.right_panel.width;
  const bool right_changed = DrawSplitter("##VSplitterWin", "##VSplitter", layout.vertical_splitter, ImGuiAxis_X,
                                          layout.viewport.width, right);
  // Written only on a drag. A panel held at its minimum would otherwise replace the user's ratio:
  // 0.3 of 200 pixels is drawn as 100, which would come back as 0.5.
  if (right_changed) right_panel_ratio = right / layout.area.width;

  float bottom = layout.bottom_panel.height;
  const bool bottom_changed = DrawSplitter("##HSplitterWin", "##HSplitter", layout.horizontal_splitter, ImGuiAxis_Y,
                                           layout.viewport.height, bottom);
  if (bottom_changed) bottom_panel_ratio = bottom / layout.area.height;
  return right_changed || bottom_changed;
}

}  // namespace gui
