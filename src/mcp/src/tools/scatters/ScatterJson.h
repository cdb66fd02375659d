#pragma once

#include <optional>
#include <string>

#include "tools/Tool.h"

// How agents name a scatter and what they see of it.
namespace mcp {

// The id of the surface that is the model's loose geometry.
inline constexpr const char* kModelSurfaceId = "model";

// The newest that has this id or name.
std::optional<world::Entity> FindScatter(world::World& world, const std::string& key);

// Its settings, and what came of them.
json ScatterToJson(world::ConstEntity scatter);

// The same of a scatter that is about to change, which set_scatter can then bring back.
json AnswerScatter(world::World& world, world::ConstEntity scatter);

}  // namespace mcp
