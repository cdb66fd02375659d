/*
 * Keeps the ViewportCamera in the world's context up to date from ImGui's mouse state and from
 * zoom requests. Each update first fits the result if needed, then pans, then zooms. The last fit
 * is remembered with the place it gave the result: while the result is still exactly there, a
 * changed viewport causes a new fit, and otherwise the user's placement is kept. Zoom level, size
 * and offset belong together, so they are changed together in FitResult and Zoom.
 */
#include "camera/ViewportCameraSystem.h"

#include <imgui.h>

#include <algorithm>
#include <array>
#include <iterator>

#include "world/World.h"
#include "world/rendering/PostProcessingResults.h"

namespace camera {
namespace {

using world::ViewportCamera;

// Must stay in ascending order, because the functions below search it by bisection.
constexpr std::array kZoomLevels{0.1f, 0.2f,  0.3f, 0.4f, 0.5f, 0.64f, 0.8f, 1.0f, 1.1f, 1.25f,
                                 1.5f, 1.75f, 2.0f, 2.5f, 3.0f, 4.0f,  5.0f, 6.0f, 8.0f};

// From 0.64 or 0.7 it goes to 0.8. At 8 it stays at 8, and Zoom then does nothing.
float GetNextZoomLevel(float zoom) {
  const auto next = std::ranges::upper_bound(kZoomLevels, zoom);
  return next == kZoomLevels.end() ? kZoomLevels.back() : *next;
}

float GetPreviousZoomLevel(float zoom) {
  // The lower bound of a level is the level itself, so the one before it is a real step down: 1.0
  // gives 0.8.
  const auto level = std::ranges::lower_bound(kZoomLevels, zoom);
  return level == kZoomLevels.begin() ? kZoomLevels.front() : *std::prev(level);
}

// The largest level that isn't above the zoom.
float SnapToZoomLevel(float zoom) {
  // 0.75 gives 0.64, and 0.8 stays 0.8. A zoom below 0.1 is raised to 0.1, so a huge result may
  // still exceed the viewport.
  const auto above = std::ranges::upper_bound(kZoomLevels, zoom);
  return above == kZoomLevels.begin() ? kZoomLevels.front() : *std::prev(above);
}

void Center(ViewportCamera& camera) {
  const cgmath::Rectangle<float> viewport = GetViewport(camera);
  // For a result larger than the viewport the margin is negative, and it sticks out equally on
  // both sides.
  camera.render_result_offset = {viewport.x + (viewport.width - camera.render_result_size.width) * 0.5f,
                                 viewport.y + (viewport.height - camera.render_result_size.height) * 0.5f};
}

bool IsMouseOverResult(const ViewportCamera& camera) {
  return Contains(GetRenderResult(camera), camera.mouse_position);
}

// What is under the mouse stays there, if anything is.
void Zoom(ViewportCamera& camera, float zoom) {
  // A pan follows the mouse alone.
  if (zoom == camera.zoom_level || camera.is_panning) return;
  // The level isn't zero here, since OnUpdate fits a first result before it zooms.
  const float ratio = zoom / camera.zoom_level;
  // Has to be found out before the size changes, as the test depends on it.
  const bool at_mouse = IsMouseOverResult(camera) && Contains(GetViewport(camera), camera.mouse_position);

  camera.zoom_level = zoom;
  camera.render_result_size.width *= ratio;
  camera.render_result_size.height *= ratio;
  if (at_mouse) {
    // With the mouse at 300, the offset at 100 and a ratio of 1.25, the offset moves by 200 *
    // -0.25 to 50. The mouse was 200 from the edge and is now 250, which is the same spot of the
    // enlarged result.
    camera.render_result_offset.x += (camera.mouse_position.x - camera.render_result_offset.x) * (1 - ratio);
    camera.render_result_offset.y += (camera.mouse_position.y - camera.render_result_offset.y) * (1 - ratio);
  } else {
    Center(camera);
  }
}

void ZoomByWheel(ViewportCamera& camera) {
  const ImGuiIO& io = ImGui::GetIO();
  if (io.MouseWheel == 0 || !io.KeyCtrl || !camera.is_hovered || !IsMouseOverResult(camera)) return;
  Zoom(camera, io.MouseWheel > 0 ? GetNextZoomLevel(camera.zoom_level) : GetPreviousZoomLevel(camera.zoom_level));
}

}  // namespace

void ViewportCameraSystem::OnInit(world::World& world) {
  world.ctx().emplace<ViewportCamera>();
  // Makes the first result after a restart count as new.
  last_fit_.reset();
}

void ViewportCameraSystem::OnUpdate(world::World& world) {
  // A hidden run has no interface.
  if (!ImGui::GetCurrentContext()) return;

  auto& context = world.ctx();
  auto& camera = context.get<ViewportCamera>();
  const ImVec2 mouse = ImGui::GetIO().MousePos;
  camera.mouse_position = {mouse.x, mouse.y};

  // The panel may be hidden, by the splash screen for example, while the first result arrives.
  const auto* result = context.find<world::ToneMappedResult>();
  // Requests are erased only further down, so one that comes before there is a result or a
  // viewport waits for it.
  if (!result || !result->output.texture) return;
  if (camera.viewport_size.width <= 0 || camera.viewport_size.height <= 0) return;

  const cgmath::Size<int>& size = result->output.size;
  const bool is_new = !last_fit_ || last_fit_->result_size != size;
  // Exact comparison of floats works, because the place was stored from the same function and
  // changes only when the camera does.
  const bool is_untouched = last_fit_ && last_fit_->place == GetRenderResult(camera);
  if (is_new || (is_untouched && last_fit_->viewport != GetViewport(camera))) FitResult(camera, size);
  // Comes before the zooming, which is refused while a pan is on, even one that begins in this
  // frame.
  Pan(camera);
  ZoomByWheel(camera);
  // Erasing tells whether there was a request, so each one acts once.
  if (context.erase<world::ViewportZoomInRequest>()) Zoom(camera, GetNextZoomLevel(camera.zoom_level));
  if (context.erase<world::ViewportZoomOutRequest>()) Zoom(camera, GetPreviousZoomLevel(camera.zoom_level));
  if (context.erase<world::ViewportZoomToFitRequest>()) FitResult(camera, size);
}

// Small results keep their size, large ones shrink until all of them is seen.
void ViewportCameraSystem::FitResult(ViewportCamera& camera, const cgmath::Size<int>& result_size) {
  const auto width = static_cast<float>(result_size.width);
  const auto height = static_cast<float>(result_size.height);
  // A result of 4000 x 2000 in a viewport of 1000 x 800 gives min(0.25, 0.4) = 0.25, which snaps
  // to 0.2 and shows it at 800 x 400.
  const float ratio = std::min(camera.viewport_size.width / width, camera.viewport_size.height / height);
  camera.zoom_level = ratio >= 1 ? 1 : SnapToZoomLevel(ratio);
  camera.render_result_size = {width * camera.zoom_level, height * camera.zoom_level};
  Center(camera);
  last_fit_ = {result_size, GetViewport(camera), GetRenderResult(camera)};
  // A pan may be going on. It computes the offset from its start, so with the old start the next
  // frame would undo the fit.
  pan_start_ = camera.render_result_offset;
}

void ViewportCameraSystem::Pan(ViewportCamera& camera) {
  if (!ImGui::IsMouseDragging(ImGuiMouseButton_Left) || !ImGui::GetIO().KeyCtrl) {
    camera.is_panning = false;
  } else if (camera.is_panning) {
    // This is the whole way since the button went down, not since the last frame, hence it is
    // added to the fixed start and not to the current offset.
    const ImVec2 delta = ImGui::GetMouseDragDelta(ImGuiMouseButton_Left);
    camera.render_result_offset = {pan_start_.x + delta.x, pan_start_.y + delta.y};
  } else if (camera.is_hovered && IsMouseOverResult(camera)) {
    camera.is_panning = true;
    pan_start_ = camera.render_result_offset;
  }
}

void ViewportCameraSystem::OnDestroy(world::World& world) { world.ctx().erase<ViewportCamera>(); }

}  // namespace camera
