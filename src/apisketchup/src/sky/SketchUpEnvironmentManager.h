#pragma once

#include <unordered_map>

#include "world/Entity.h"
#include "world/sketchup/SketchUpEnvironment.h"

namespace su {

// Mirrors the host's environments. While they are tracked, the current one takes the place of the render's; apart from
// that, the sun of a procedural sky can track the host's.
class SketchUpEnvironmentManager {
 public:
  explicit SketchUpEnvironmentManager(world::World& world);

  void AddEnvironment(const world::SketchUpEnvironment& environment);
  void UpdateEnvironment(const world::SketchUpEnvironment& environment);
  void RemoveEnvironment(world::SketchUpEnvironmentId id);
  void SetCurrentEnvironment(const world::SketchUpEnvironment& environment);
  void ClearCurrentEnvironment();
  void SetEnvironmentTracking(bool enabled);
  void SetNishitaSunTracking(bool enabled);
  void UpdateNishitaSunFromShadows();
  // The render's environment and the two switches stay.
  void Clear();

 private:
  world::Entity Store(const world::SketchUpEnvironment& environment);
  void ApplyIfTracked();
  void ApplySketchUpEnvironment(const world::SketchUpEnvironment& environment);
  void ApplyLinkedSun(const world::SketchUpEnvironment& environment);
  void ApplyDefaultEnvironment();

  world::World& world_;
  std::unordered_map<world::SketchUpEnvironmentId, world::Entity> environments_;
};

// The entity of the render's environment; a default one is made if there is none.
world::Entity GetRenderEnvironment(world::World& world);

}  // namespace su
