#include "world/scene/VerticalFov.h"

#include <cmath>

#include "cgmath/Angle.h"
#include "world/World.h"
#include "world/scene/Camera.h"

namespace world {

void KeepVerticalFov(Entity entity, cgmath::Size<int> before) {
  auto& camera = entity.Get<Camera>();
  const cgmath::Size<int> now = camera.resolution;
  if (!entity.Has<VerticalFov>() || camera.perspective_override_fov || now == before) return;

  const float widening =
      static_cast<float>(now.width) * before.height / (static_cast<float>(before.width) * now.height);
  const float half_width = widening * std::tan(cgmath::DegreesToRadians(camera.perspective_horizontal_fov_deg) / 2);
  camera.perspective_horizontal_fov_deg = cgmath::RadiansToDegrees(2 * std::atan(half_width));
}

}  // namespace world
