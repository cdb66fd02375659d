#pragma once

#include <optional>

#include "cgmath/Size.h"
#include "world/ISystem.h"
#include "world/ViewportCamera.h"

namespace camera {

// Pans and zooms the render result in the viewport. A result of a new size is fitted into it.
class ViewportCameraSystem final : public ISystem {
 public:
  void OnInit(world::World& world) override;
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World& world) override;

 private:
  void Pan(world::ViewportCamera& camera);

  std::optional<cgmath::Size<int>> fitted_size_;
  std::optional<world::ViewportCamera> drag_start_;
};

}  // namespace camera
