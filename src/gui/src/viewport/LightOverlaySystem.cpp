#include "gui/LightOverlaySystem.h"

#include <cmath>
#include <numbers>

#include "cgmath/Angle.h"
#include "viewport/LightScreenPosition.h"
#include "world/Newest.h"
#include "world/app/ViewportCamera.h"
#include "world/scene/Camera.h"
#include "world/scene/Light.h"

namespace gui {
namespace {

constexpr float kPi = std::numbers::pi_v<float>;

// From -1 to 1 across the picture, y upwards. `p` is in the camera's frame: right, up, forward.
cgmath::Point2f ProjectToPicture(const cgmath::Vector3f& p, const world::Camera& camera) {
  const float aspect = static_cast<float>(camera.resolution.width) / static_cast<float>(camera.resolution.height);
  switch (camera.projection_type) {
    case world::ProjectionType::kOrthographic:
      return {2 * p.x / (aspect * camera.ortho_height), 2 * p.y / camera.ortho_height};
    case world::ProjectionType::kPanoramic: {
      const cgmath::Vector3f direction = Normalize(p);
      return {std::atan2(direction.x, direction.z) / kPi, std::asin(direction.y) / (kPi / 2)};
    }
    case world::ProjectionType::kPerspective: {
      const float half_width = std::tan(cgmath::DegreesToRadians(camera.perspective_horizontal_fov_deg) * 0.5f);
      return {p.x / p.z / half_width, p.y / p.z * aspect / half_width};
    }
  }
  return {};
}

}  // namespace

void LightOverlaySystem::OnUpdate(world::World& world) {
  const auto* viewport = world.ctx().find<world::ViewportCamera>();
  const auto* camera = world::FindNewest<world::Camera>(world);
  if (!viewport || !camera) return;

  for (const auto [id, light, light_to_world] : world.view<const world::Light, const world::LightToWorld>().each()) {
    const cgmath::Point3f place = TransformPoint(light_to_world.transform, {});
    if (const auto position = ProjectToScreen(place, *camera, *viewport)) {
      world.emplace_or_replace<LightScreenPosition>(id, *position);
    } else {
      world.remove<LightScreenPosition>(id);
    }
  }
}

std::optional<cgmath::Point2f> LightOverlaySystem::ProjectToScreen(const cgmath::Point3f& point,
                                                                   const world::Camera& camera,
                                                                   const world::ViewportCamera& viewport) {
  const cgmath::LookAt& view = camera.look_at;
  const cgmath::Vector3f forward = Normalize(view.target - view.position);
  const cgmath::Vector3f right = Normalize(Cross(forward, view.up));
  const cgmath::Vector3f up = Cross(right, forward);
  // Without a direction to the right there is no picture.
  if (LengthSquared(right) == 0) return std::nullopt;

  const cgmath::Vector3f to_point = point - view.position;
  const cgmath::Vector3f local{Dot(to_point, right), Dot(to_point, up), Dot(to_point, forward)};
  if (!(local.z > camera.near_clip_depth)) return std::nullopt;

  const cgmath::Point2f place = ProjectToPicture(local, camera);
  const cgmath::Rectangle<float> picture = GetRenderResult(viewport);
  const cgmath::Point2f position{picture.x + picture.width * (place.x + 1) * 0.5f,
                                 picture.y + picture.height * (1 - place.y) * 0.5f};
  // Also false when one of them is not a number.
  if (!Contains(picture, position)) return std::nullopt;
  return position;
}

}  // namespace gui
