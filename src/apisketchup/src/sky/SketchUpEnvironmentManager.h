#pragma once

#include <optional>
#include <unordered_map>

#include "world/Entity.h"
#include "world/scene/Light.h"
#include "world/sketchup/SketchUpPictures.h"

namespace su {

// Component of the render's environment: it is as the scene document had it, and so were the host's environments as far
// as anybody knows.
struct StoredSky {
  std::optional<world::Light> sun;  // that of the host's environment, beside it in the document
};

// Component of the render's environment while it is another sky: the host's whose picture it showed before, and the sun
// beside that.
struct FormerLinkedSun {
  world::FollowedSketchUpEnvironment followed;
  world::Light light;
};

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
  // Brings the render's environment in line with the messages so far.
  void UpdateSky();
  // For a new model. The render's environment and the two switches stay.
  void Clear();

 private:
  world::Entity Store(const world::SketchUpEnvironment& environment);
  void TakePresentPicture(world::Entity sky);
  void UpdateLinkedSun(world::Entity sky);
  bool IsAsStored(world::Entity sky, const world::SketchUpEnvironment* current) const;
  void ApplySketchUpEnvironment(const world::SketchUpEnvironment& environment);
  void ApplyLinkedSun(const world::SketchUpEnvironment& environment, const world::Light& light);
  void ApplyDefaultEnvironment();

  world::World& world_;
  std::unordered_map<world::SketchUpEnvironmentId, world::Entity> environments_;
  bool is_sky_behind_ = false;
};

// The entity of the render's environment; a default one is made if there is none.
world::Entity GetRenderEnvironment(world::World& world);

}  // namespace su
