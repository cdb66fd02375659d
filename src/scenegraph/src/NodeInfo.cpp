/*
 * Compares the descriptions of params and inputs and answers questions about a node type from its
 * lists.
 */
#include "scenegraph/NodeInfo.h"

#include <algorithm>

namespace scenegraph {

bool ParamInfo::operator==(const ParamInfo& other) const {
  return id == other.id && type == other.type && name == other.name && description == other.description;
}

bool InputInfo::operator==(const InputInfo& other) const {
  return id == other.id && type == other.type && name == other.name && description == other.description &&
         is_dynamic == other.is_dynamic;
}

EntityType<InputTypeId> NodeInfo::GetOutputType() const {
  return {output, std::string(GetDisplayName(output)) + " Output"};
}

// Code that sets default values relies on the single param and reads the first one without
// searching.
bool NodeInfo::IsValueNode() const { return inputs.empty() && params.size() == 1 && params[0].id == ParamId::kValue; }

int NodeInfo::GetGuiIndex(InputId id) const {
  const auto found = std::ranges::find(inputs, id, &InputInfo::id);
  // The position follows the declared order, counted from 0; -1 means that the type has no such
  // input.
  return found == inputs.end() ? -1 : static_cast<int>(found - inputs.begin());
}

}  // namespace scenegraph
