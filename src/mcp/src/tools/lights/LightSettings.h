#pragma once

#include <optional>

#include "cgmath/Affine3d.h"
#include "tools/Tool.h"
#include "world/scene/Light.h"

// The settings that set_light and place_light share. What reads or checks them refuses the call if they are wrong.
namespace mcp {

inline constexpr cgmath::Vector3f kStraightDown{0, 0, -1};

// The properties of a tool, with those of the settings added.
json WithLightProperties(json properties);

void CheckLightSettingsApply(const json& arguments, world::LightType type);

// A unit vector, from direction or aim_at. Empty when neither is given.
std::optional<cgmath::Vector3f> GetRequestedDirection(const json& arguments, const cgmath::Point3f& position);

// The rotation of a light that shines along a unit vector.
cgmath::Matrix3x3 AimLight(world::LightType type, const cgmath::Vector3f& direction);

// Makes settings of the answer about a light, for Tool::prepare: what can't be set is passed over.
void TakeBackLightSettings(json& arguments);

// Answers only name the IES profile that a user chose. This keeps it, so that a call can bring it back.
void RememberIesProfile(world::World& world, const world::Light& light);

// All settings of a call but position and direction. Once they are read, applying them can't fail.
class LightSettings {
 public:
  // Loads the IES profile that the arguments name.
  LightSettings(const world::World& world, const json& arguments);

  void ApplyToCopies(world::World& world, world::ConstEntity light) const;

  // The light as it is now, with notes on the settings that have no effect on it.
  ToolResult Answer(const world::World& world, world::ConstEntity light, const json& previous = nullptr) const;

 private:
  void Apply(world::Light& light) const;

  json arguments_;
  std::optional<world::IesProfile> ies_profile_;
};

}  // namespace mcp
