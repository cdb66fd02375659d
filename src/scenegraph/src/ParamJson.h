#pragma once

#include <cstdint>
#include <nlohmann/json_fwd.hpp>

#include "scenegraph/Node.h"

// The values of node documents. One of the wrong kind, and a number that its type can't hold, throws.
namespace scenegraph {

std::uint32_t ReadNodeId(const nlohmann::json& value);

// Sets those of the node's parameters that the object names.
void ReadParams(const nlohmann::json& params, Node& node);

}  // namespace scenegraph
