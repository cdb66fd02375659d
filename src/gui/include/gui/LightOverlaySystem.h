#pragma once

#include <optional>

#include "cgmath/Vector.h"
#include "world/Forward.h"
#include "world/systems/ISystem.h"

namespace world {
struct Camera;
struct ViewportCamera;
}  // namespace world

namespace gui {

// Tells where each light is in the picture (gui::LightScreenPosition).
class LightOverlaySystem final : public ISystem {
 public:
  void OnInit(world::World&) override {}
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World&) override {}

  // Where a point of the scene is in the window. None when the picture doesn't show its place.
  static std::optional<cgmath::Point2f> ProjectToScreen(const cgmath::Point3f& point, const world::Camera& camera,
                                                        const world::ViewportCamera& viewport);
};

}  // namespace gui
