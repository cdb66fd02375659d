/*
 * Accepts a node by its output type alone; reading a value needs a connected node.
 */
#include "scenegraph/Input.h"

#include "scenegraph/Node.h"

namespace scenegraph {

bool Input::CanConnect(const Node& other) const { return info->type == other.GetOutputTypeId(); }

const Param& Input::GetValueParam() const { return node->GetParam(ParamId::kValue); }

}  // namespace scenegraph
