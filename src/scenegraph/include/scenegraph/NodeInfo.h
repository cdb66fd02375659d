#pragma once

#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "scenegraph/Constraint.h"
#include "scenegraph/NodeConfigurators.h"
#include "scenegraph/Unit.h"
#include "scenegraph/Vocabulary.h"

// The records of the schema: what a node of each type holds and takes. Their texts are literals.
namespace scenegraph {

// A type with the name that people read.
template <class Id>
struct EntityType {
  Id id;
  std::string name;

  friend bool operator==(const EntityType&, const EntityType&) = default;
};

using Description = std::string_view;

struct ParamInfo {
  ParamId id;
  std::string_view name;
  ParamTypeId type;
  bool is_array = false;
  Description description;
  std::shared_ptr<const Constraint> constraint = std::make_shared<Constraint>();

  EntityType<ParamTypeId> GetType() const { return {type, GetDisplayName(type)}; }

  // By id, type and texts.
  bool operator==(const ParamInfo& other) const;
};

struct InputInfo {
  InputId id;
  std::string_view name;
  InputTypeId type;  // the output type that a node needs to be connected
  Description description;
  bool is_dynamic = false;  // a list of connections instead of one
  std::shared_ptr<const Constraint> constraint = std::make_shared<Constraint>();

  // What the input gets when a document leaves it open.
  std::optional<NodeTypeId> default_node_type;
  std::shared_ptr<const INodeConfigurator> default_node_configurator;

  // For presentation; none of these restricts a connection or a value.
  bool is_user_visible = true;
  std::optional<std::string_view> group;
  std::optional<std::set<NodeTypeId>> allowed_node_types;
  Unit unit = Unit::kNone;

  EntityType<InputTypeId> GetType() const { return {type, GetDisplayName(type)}; }

  // By id, type, texts and being dynamic.
  bool operator==(const InputInfo& other) const;
};

struct NodeInfo {
  NodeTypeId type;
  std::string_view name;
  Description description;
  InputTypeId output;
  std::vector<ParamInfo> params;
  std::vector<InputInfo> inputs;  // in the order of presentation
  bool flag = true;               // false for lights and transformations; nothing acts on it

  EntityType<NodeTypeId> GetType() const { return {type, std::string(name)}; }
  EntityType<InputTypeId> GetOutputType() const;

  // A node that is nothing but its parameter kValue.
  bool IsValueNode() const;
  // The place among the inputs; -1 when it is none of them.
  int GetGuiIndex(InputId id) const;

  friend bool operator==(const NodeInfo&, const NodeInfo&) = default;
};

}  // namespace scenegraph
