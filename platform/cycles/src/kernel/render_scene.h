#pragma once

#include "kernel/light/flush_lights.h"
#include "kernel/light/lights.h"

namespace ccl {

// A snapshot with everything that is derived from it, ready to be rendered by any number of threads.
struct RenderScene {
  std::shared_ptr<const SceneData> data;
  std::shared_ptr<const TracedGeometry> geometry;
  Surfaces surfaces;
  Lights lights;
  bool has_transparency;  // some surface may let shadow rays through
  float pixel_footprint;
  FlushLights flush_lights;

  // Takes over from `previous`, which may be null, what did not change.
  RenderScene(std::shared_ptr<const SceneData> scene, std::shared_ptr<const TracedGeometry> triangles,
              std::shared_ptr<const EnvironmentLight> background, const RenderScene* previous);

  const ShaderProgram& ProgramOf(uint32_t instance, uint32_t triangle) const;
};

}  // namespace ccl
