#pragma once

#include "tools/Tool.h"
#include "util/UUID.h"

// How agents name a material and what they see of it.
namespace mcp {

// The property "material" of a schema, and the material that it names by id or name. Fails the call unless there is
// one.
json DescribeMaterialArgument();
world::Entity FindMaterial(world::World& world, const json& arguments);

// Id, name and type.
json SummarizeMaterial(world::ConstEntity material);

// All settings, under the names by which set_material takes them.
json MaterialToJson(const world::World& world, world::ConstEntity material);

// The value of a constant texture; of any other what it is. Null for one that is gone.
json TextureToJson(const world::World& world, util::UUID id);

}  // namespace mcp
