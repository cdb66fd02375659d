#pragma once

#include <map>
#include <optional>
#include <unordered_map>

#include "world/Entity.h"
#include "world/scene/Light.h"
#include "world/sketchup/SketchUpComponents.h"

namespace su {

// Whether the instance is one of the program's light components. A group never is.
bool IsLightInstance(const world::SketchUpInstanceOrGroup& instance);

// Whether the user has the light on; the host may hide it all the same.
bool IsSwitchedOn(world::ConstEntity light);

// Gives a light the settings of another one, or of its former self. Its name, the size of an area and whether it is
// hidden stay the host's.
void TakeSettings(world::Entity light, world::Light settings, bool is_on);

// Tag of a light that nothing is known about yet.
struct NewLight {};

// The light entities of such instances. The host decides where a light is, whether it is hidden, its name and the size
// of an area; the rest is the user's, and stays with the light's persistent id.
class InstanceLights {
 public:
  explicit InstanceLights(world::World& world) : world_(world) {}

  // With the settings of another copy of the light, or those that it had when it was last there.
  world::Entity Create(const world::SketchUpInstanceOrGroup& instance, const cgmath::Affine3d& to_world, bool visible);
  // Marks the light if that changes it.
  void Update(world::Entity light, const world::SketchUpInstanceOrGroup& instance, const cgmath::Affine3d& to_world,
              bool visible) const;
  void Delete(world::Entity light);

  // Finds out where the new lights of an edit come from. The host gives those of a component that was made unique or
  // exploded new ids: they go on with the settings of the lights that went from their places. A copied light looks like
  // its original.
  void SettleNewLights();
  // For another model, whose persistent ids mean other lights.
  void Clear();

 private:
  struct Settings {
    world::Light light;
    bool is_on = true;
    world::LightType host_type;
  };
  struct Gone {
    cgmath::Affine3d place;
    Settings settings;
  };

  static Settings GetSettings(world::Entity light);
  std::optional<Settings> FindSettings(world::SketchUpPersistentInstanceId id);
  const Gone* FindGone(world::Entity light) const;

  world::World& world_;
  std::optional<std::unordered_map<world::SketchUpPersistentInstanceId, world::Entity>> living_;  // made on demand
  // Grouping, exploding and undo take a light away and bring it back.
  std::unordered_map<world::SketchUpPersistentInstanceId, Settings> deleted_;
  std::multimap<float, Gone> gone_;  // since the last edit, by the x of their places
};

}  // namespace su
