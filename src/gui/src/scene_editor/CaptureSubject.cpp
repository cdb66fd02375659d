/*
 * Compares the stored frame number with the current one, so only a frame's first mark scrolls its
 * window; without the context value nothing happens.
 */
#include "scene_editor/CaptureSubject.h"

#include <imgui.h>

#include <utility>

#include "world/World.h"

namespace gui {

void MarkCaptureSubject(world::World& world) {
  auto* scroll = world.ctx().find<ScrollToCaptureSubject>();
  const int frame = ImGui::GetFrameCount();
  if (!scroll || std::exchange(scroll->last_frame, frame) == frame) return;
  ImGui::SetScrollFromPosY(ImGui::GetCursorScreenPos().y - ImGui::GetWindowPos().y, 0);
}

}  // namespace gui
