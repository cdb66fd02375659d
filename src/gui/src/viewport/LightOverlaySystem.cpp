/*
 * Projects each light's origin into the picture and keeps the outcome as a LightScreenPosition on
 * the light's entity, for the light buttons to read. The newest camera gives the projection, the
 * ViewportCamera the place of the picture in the window.
 */
#include "gui/LightOverlaySystem.h"

#include "viewport/LightScreenPosition.h"
#include "world/Find.h"
#include "world/app/ViewportCamera.h"
#include "world/scene/Camera.h"
#include "world/scene/Light.h"
#include "world/scene/PinholeCamera.h"

namespace gui {

void LightOverlaySystem::OnUpdate(world::World& world) {
  const auto* viewport = world.ctx().find<world::ViewportCamera>();
  const auto* camera = world::FindNewest<world::Camera>(world);
  if (!viewport || !camera) return;

  for (const auto [id, light, light_to_world] : world.view<const world::Light, const world::LightToWorld>().each()) {
    const cgmath::Point3f place = TransformPoint(light_to_world.transform, {});
    if (const auto position = ProjectToScreen(place, *camera, *viewport)) {
      world.emplace_or_replace<LightScreenPosition>(id, *position);
    } else {
      // A light that was visible before must lose its old position, or its button would stay
      // behind.
      world.remove<LightScreenPosition>(id);
    }
  }
}

std::optional<cgmath::Point2f> LightOverlaySystem::ProjectToScreen(const cgmath::Point3f& point,
                                                                   const world::Camera& camera,
                                                                   const world::ViewportCamera& viewport) {
  // When nothing says what is up, how the picture is turned is only the renderer's guess.
  const cgmath::LookAt& view = camera.look_at;
  // The cross product is zero when the up vector is zero or parallel to the view: (0, 0, -1) with
  // up (0, 0, 1) gives (0, 0, 0).
  if (Cross(Normalize(view.target - view.position), view.up) == cgmath::Vector3f{}) return std::nullopt;
  const world::PinholeCamera pinhole = MakePinholeCamera(camera);
  // Drops points behind the camera or up to the near plane. Negated so that NaN is dropped too.
  if (!(Dot(point - pinhole.position, pinhole.direction) > pinhole.near_clip)) return std::nullopt;

  const cgmath::Point2f pixel = GetPixel(pinhole, point);
  const cgmath::Rectangle<float> picture = GetRenderResult(viewport);
  // From render pixels to window pixels: pixel 480 of 1920, in a picture 960 wide that begins at
  // 100, lands at 100 + 960 * 480 / 1920 = 340.
  const cgmath::Point2f position{picture.x + picture.width * pixel.x / pinhole.width,
                                 picture.y + picture.height * pixel.y / pinhole.height};
  // Also false when one of them is not a number.
  if (!Contains(picture, position)) return std::nullopt;
  return position;
}

}  // namespace gui
