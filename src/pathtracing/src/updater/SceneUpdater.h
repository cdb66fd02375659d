#pragma once

#include "updater/CameraUpdater.h"
#include "updater/EnvironmentUpdater.h"
#include "updater/GeometryUpdater.h"
#include "updater/LightUpdater.h"
#include "updater/RenderMethodUpdater.h"
#include "updater/materials/MaterialMapUpdater.h"
#include "updater/materials/MaterialUpdater.h"
#include "world/rendering/RenderData.h"

namespace engine {

// The one way from a snapshot into the renderer's scene. It finds out what changed since the last snapshot and has it
// updated, each kind by its own updater, in an order in which later ones find what they build upon.
class SceneUpdater {
 public:
  explicit SceneUpdater(ccl::Scene& scene);

  // Call it with the scene's mutex held and reset the session with the same parameters afterwards.
  void Update(const world::RenderData& snapshot, ccl::BufferParams& buffer_params, ccl::SessionParams& session_params);

 private:
  // What the renderer's scene holds. Its first parts are its own, so that the first snapshot differs in every one.
  world::RenderData applied_;

  CameraUpdater camera_updater_;
  EnvironmentUpdater environment_updater_;
  GeometryUpdater geometry_updater_;
  LightUpdater light_updater_;
  MaterialMapUpdater material_map_updater_;
  MaterialUpdater material_updater_;
  RenderMethodUpdater render_method_updater_;
};

}  // namespace engine
