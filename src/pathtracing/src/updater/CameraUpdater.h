#pragma once

#include "world/scene/Camera.h"

namespace ccl {
struct BufferParams;
class Scene;
}  // namespace ccl

namespace engine {

// Writes the scene's camera into the renderer's camera, film and buffer size.
class CameraUpdater {
 public:
  explicit CameraUpdater(ccl::Scene& scene) : scene_(scene) {}

  void Update(const world::Camera& camera, ccl::BufferParams& buffer_params);

 private:
  ccl::Scene& scene_;
};

}  // namespace engine
