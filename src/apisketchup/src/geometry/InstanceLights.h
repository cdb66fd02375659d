#pragma once

#include <optional>
#include <unordered_map>

#include "world/Entity.h"
#include "world/scene/Light.h"
#include "world/sketchup/SketchUpComponents.h"

namespace su {

// Whether the instance is one of the program's light components. A group never is.
bool IsLightInstance(const world::SketchUpInstanceOrGroup& instance);

// The light entities of such instances. The host decides where a light is, whether it is on, its name and the size of
// an area; the rest is the user's, and stays with the light's persistent id.
class InstanceLights {
 public:
  explicit InstanceLights(world::World& world) : world_(world) {}

  // With the settings of another copy of the light, or those that it had when it was last there.
  world::Entity Create(const world::SketchUpInstanceOrGroup& instance, const cgmath::Affine3d& to_world, bool visible);
  // Marks the light if that changes it.
  void Update(world::Entity light, const world::SketchUpInstanceOrGroup& instance, const cgmath::Affine3d& to_world,
              bool visible) const;
  void Delete(world::Entity light);

  // To be called when others may have edited lights.
  void ForgetLivingLights() { living_.reset(); }
  // For another model, whose persistent ids mean other lights.
  void Clear();

 private:
  struct Settings {
    world::Light light;
    world::LightType host_type;
  };

  static Settings GetSettings(world::Entity light);
  Settings FindSettings(const world::SketchUpInstanceLight& instance_light);

  world::World& world_;
  std::optional<std::unordered_map<world::SketchUpPersistentInstanceId, world::Entity>> living_;  // made on demand
  // Grouping, exploding and undo take a light away and bring it back.
  std::unordered_map<world::SketchUpPersistentInstanceId, Settings> deleted_;
};

}  // namespace su
