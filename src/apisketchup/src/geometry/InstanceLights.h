#pragma once

#include <map>
#include <optional>
#include <unordered_map>

#include "world/Entity.h"
#include "world/scene/Light.h"
#include "world/sketchup/SketchUpComponents.h"
#include "world/sketchup/SketchUpLights.h"

namespace su {

// Whether the instance is one of the program's light components. A group never is.
bool IsLightInstance(const world::SketchUpInstanceOrGroup& instance);

// The user's part of a light.
struct LightSettings {
  world::Light light;
  bool is_on = true;
  world::LightType host_type = world::LightType::kPoint;  // of the component that they were made for
};

LightSettings GetSettings(world::ConstEntity light);

// Gives a light the settings of another one, or of its former self. Its name, the size of an area and whether it is
// hidden stay the host's.
void TakeSettings(world::Entity light, const LightSettings& settings);

// Tag of a light that nothing is known about yet.
struct NewLight {};

// The light entities of such instances. The host decides where a light is, whether it is hidden, its name and the size
// of an area; the rest is the user's, and stays with the light's persistent id.
class InstanceLights {
 public:
  using PersistentId = world::SketchUpPersistentInstanceId;

  explicit InstanceLights(world::World& world) : world_(world) {}

  // With the settings of another copy of the light, or those that it had when it was last there.
  world::Entity Create(const world::SketchUpInstanceOrGroup& instance, const cgmath::Affine3d& to_world, bool visible);
  // Marks the light if that changes it.
  void Update(world::Entity light, const world::SketchUpInstanceOrGroup& instance, const cgmath::Affine3d& to_world,
              bool visible) const;
  void Delete(world::Entity light);

  // What a light was like that may have gone since, and where it stood. One that may have been moved only counts until
  // `SettleNewLights` has been called.
  void Remember(PersistentId id, const LightSettings& settings);
  void RememberPlace(PersistentId id, const world::HostLight& light, bool has_gone = true);

  // Finds out where the new lights of an edit come from. The host gives new ids to those of a component that was made
  // unique or exploded, and to one that was cut and pasted: they go on as the light that went from their place. Any
  // other begins, switched on, like the one that it was copied from.
  void SettleNewLights();
  // For another model, whose persistent ids mean other lights.
  void Clear();

 private:
  struct Former {
    PersistentId id;
    world::HostLight light;
    bool has_gone = true;
    int edit = 0;  // counts the calls of `SettleNewLights`
  };
  using Formers = std::multimap<float, Former>;

  std::optional<LightSettings> FindSettings(PersistentId id);
  std::optional<LightSettings> TakeFormer(const world::HostLight& light);

  world::World& world_;
  std::optional<std::unordered_map<PersistentId, world::Entity>> living_;  // made on demand
  // Grouping, exploding and undo take a light away and bring it back.
  std::unordered_map<PersistentId, LightSettings> deleted_;
  Formers formers_;  // those that went, by the x of their places
  int edit_ = 0;
};

}  // namespace su
