#pragma once

#include "world/rendering/RenderData.h"

namespace ccl {
class Light;
class Object;
class Scene;
}  // namespace ccl

namespace engine {

// Keeps the background shader and the light that samples it in line with the scene's environment.
class EnvironmentUpdater {
 public:
  explicit EnvironmentUpdater(ccl::Scene& scene) : scene_(scene) {}
  ~EnvironmentUpdater();
  EnvironmentUpdater(const EnvironmentUpdater&) = delete;
  EnvironmentUpdater& operator=(const EnvironmentUpdater&) = delete;

  void Update(const world::RenderData& render_data);

 private:
  void CreateBackgroundLight();
  void DeleteBackgroundLight();

  ccl::Scene& scene_;
  ccl::Light* background_light_ = nullptr;
  ccl::Object* background_object_ = nullptr;
};

}  // namespace engine
