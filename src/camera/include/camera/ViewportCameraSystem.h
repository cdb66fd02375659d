#pragma once

#include <optional>

#include "cgmath/Size.h"
#include "world/app/ViewportCamera.h"
#include "world/systems/ISystem.h"

namespace camera {

// Pans and zooms the render result in the viewport. A result of a new size is fitted into it, and stays so when the
// viewport changes, until the user moves it.
class ViewportCameraSystem final : public ISystem {
 public:
  void OnInit(world::World& world) override;
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World& world) override;

 private:
  struct Fit {
    cgmath::Size<int> result_size;
    cgmath::Rectangle<float> viewport;
    cgmath::Rectangle<float> place;  // of the result
  };

  void FitResult(world::ViewportCamera& camera, const cgmath::Size<int>& result_size);
  void Pan(world::ViewportCamera& camera);

  std::optional<Fit> last_fit_;
  cgmath::Point2f pan_start_;  // where the result was
};

}  // namespace camera
