#pragma once

#include "world/rendering/RenderMethod.h"

namespace ccl {
class Pass;
class Scene;
struct SessionParams;
}  // namespace ccl

namespace engine {

// Turns the render method into the pass that is shown, the integrator's settings and the number of samples.
class RenderMethodUpdater {
 public:
  explicit RenderMethodUpdater(ccl::Scene& scene) : scene_(scene) {}

  void Update(const world::RenderMethodData& render_method, ccl::SessionParams& session_params);

 private:
  void UpdateNormalPass(bool needed);

  ccl::Scene& scene_;
  // Written by the shaders while the method shows geometric normals, else null.
  ccl::Pass* normal_pass_ = nullptr;
};

}  // namespace engine
