/*
 * Rescales a camera's horizontal field of view after its resolution has changed, so that the
 * vertical one stays as it was; this needs the VerticalFov component and no override of the field
 * of view.
 */
#include "world/scene/VerticalFov.h"

#include "world/World.h"
#include "world/scene/Camera.h"
#include "world/scene/Lens.h"

namespace world {

void KeepVerticalFov(Entity entity, cgmath::Size<int> before) {
  auto& camera = entity.Get<Camera>();
  const cgmath::Size<int> now = camera.resolution;
  if (!entity.Has<VerticalFov>() || camera.perspective_override_fov || now == before) return;

  // The new aspect ratio over the old one: going from 1000 x 500 to 1500 x 500 gives 3 / 2 = 1.5.
  const float widening =
      static_cast<float>(now.width) * before.height / (static_cast<float>(before.width) * now.height);
  camera.perspective_horizontal_fov_deg = ScaleFov(camera.perspective_horizontal_fov_deg, widening);
}

}  // namespace world
