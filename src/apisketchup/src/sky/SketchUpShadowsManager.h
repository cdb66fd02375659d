#pragma once

#include "world/Forward.h"
#include "world/scene/Light.h"
#include "world/sketchup/SketchUpShadows.h"

namespace su {

// The next light of the host's sun begins with these settings.
void KeepForNextSun(world::World& world, const world::Light& light);

// Keeps the host's shadow settings, and when asked to, a light that stands for its sun while shadows are on.
class SketchUpShadowsManager {
 public:
  explicit SketchUpShadowsManager(world::World& world);

  void UpdateShadows(const world::SketchUpShadows& shadows);
  void Clear();

  bool IsSunBehind() const { return is_sun_behind_; }
  // Only moves a light that is there: the rest of it is the user's.
  void UpdateShadowLight();

 private:
  world::SketchUpShadows& GetShadows() const;
  void DeleteShadowLight();

  world::World& world_;
  bool is_sun_behind_ = false;
  bool was_switched_off_ = false;
};

}  // namespace su
