/*
 * Carries the host's view over to the render's camera. UpdateView and MatchViewport only note what
 * is wanted, and UpdateCamera applies it in one go to the newest camera, which it creates if there
 * is none. The camera is marked only if it really differs.
 */
#include "view/SketchUpCameraManager.h"

#include <spdlog/spdlog.h>

#include <algorithm>

#include "world/Find.h"
#include "world/scene/Camera.h"

namespace su {
namespace {

cgmath::Size<float> GetViewport(const world::SketchUpView& view) {
  return world::SanitizeSketchUpViewport({view.viewport_width, view.viewport_height});
}

// The host's scripts may pass any number.
int ToPixels(float length) { return static_cast<int>(std::clamp(length, 1.0f, 1e9f)); }

}  // namespace

SketchUpCameraManager::SketchUpCameraManager(world::World& world) : world_(world) {
  world.ctx().emplace<world::SketchUpView>();
}

void SketchUpCameraManager::UpdateView(const world::SketchUpView& view) {
  const cgmath::Point3f& eye = view.camera.look_at.position;
  spdlog::debug("Update SketchUp view: viewport={}x{}, camera=({}, {}, {})", view.viewport_width, view.viewport_height,
                eye.x, eye.y, eye.z);
  GetView() = view;
  is_view_new_ = true;
}

void SketchUpCameraManager::MatchViewport() {
  const cgmath::Size<float> viewport = GetViewport(GetView());
  // Only logged here. UpdateCamera reads the viewport again, so a view that arrives in between
  // counts.
  spdlog::debug("Match viewport: viewport={}x{}, fov={}, projection_type={}", viewport.width, viewport.height,
                GetView().camera.fov, ToString(GetView().camera.type));
  matches_viewport_ = true;
}

void SketchUpCameraManager::Clear() {
  GetView() = {};
  is_view_new_ = matches_viewport_ = false;
}

void SketchUpCameraManager::UpdateCamera() {
  if (!IsCameraBehind()) return;
  auto entity = world::FindNewestEntity<world::Camera>(world_);
  if (!entity) entity = world::CreateCameraEntity(world_, {});

  // Works on a copy, so that the result can be compared with the camera as it was.
  world::Camera camera = entity->Get<world::Camera>();
  if (matches_viewport_) {
    const cgmath::Size<float> viewport = GetViewport(GetView());
    camera.resolution = {ToPixels(viewport.width), ToPixels(viewport.height)};
    // Both overrides are switched off before the view is applied, and only on a request to match
    // the viewport; a plain view update doesn't reset them here.
    camera.ortho_override_height = camera.perspective_override_fov = false;
  }
  world::ApplySketchUpView(camera, GetView());
  // Lowered before the early return, or an unchanged view would stay pending.
  is_view_new_ = matches_viewport_ = false;

  // The host also reports views that it has only redrawn.
  if (camera == entity->Get<world::Camera>()) return;
  entity->Get<world::Camera>() = camera;
  entity->MarkDirty();
}

world::SketchUpView& SketchUpCameraManager::GetView() const { return world_.ctx().get<world::SketchUpView>(); }

}  // namespace su
