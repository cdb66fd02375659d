#pragma once

#include "cgmath/Vector.h"
#include "tools/Tool.h"
#include "world/scene/Light.h"

// How agents name a light and what they see of it.
namespace mcp {

// Where a light comes from, which decides who may move and remove it.
enum class LightPlacement { kLumentide, kSketchUp, kSketchUpSun, kSketchUpEnvironmentSun };

LightPlacement GetLightPlacement(world::ConstEntity light);

// The unit vector along which a light shines.
cgmath::Vector3f GetLightDirection(world::LightType type, const world::LightToWorld& light_to_world);

// The property "light" of a schema, and the light that it names by id or name. Fails the call unless there is one.
json DescribeLightArgument();
world::Entity FindLight(world::World& world, const json& arguments);

// Id, name and type.
json SummarizeLight(world::ConstEntity light);

// All settings, under the names by which set_light takes them.
json LightToJson(const world::World& world, world::ConstEntity light);

}  // namespace mcp
