#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "scenegraph/NodeInfo.h"

namespace scenegraph {

class Node;
class SceneGraph;

// The registry of node types. Only read once it is filled, so that any number of threads may use it.
class NodeFactory {
 public:
  NodeFactory() = default;
  NodeFactory(const NodeFactory&) = delete;

  // Of records with one id, the first stays.
  void AddNodeInfo(NodeInfo info);

  // Null, with a line in the log, for a type that isn't registered.
  std::unique_ptr<Node> CreateNode(SceneGraph& graph, std::uint32_t id, NodeTypeId type, const std::string& name) const;

  std::vector<NodeTypeId> GetNodeTypeIds() const;

  // What is asked for must be registered. Where node types share an id, the answer is that of the first of them.
  const NodeInfo& GetNodeInfo(NodeTypeId type) const;
  const InputInfo& GetInputInfo(InputId id) const;
  const ParamInfo& GetParamInfo(ParamId id) const;
  // The node types that can feed an input of the type.
  const std::unordered_set<NodeTypeId>& GetNodeTypeIdsForInputType(InputTypeId type) const;

 private:
  std::unordered_map<NodeTypeId, NodeInfo> node_infos_;
  std::unordered_map<InputId, InputInfo> input_infos_;
  std::unordered_map<ParamId, ParamInfo> param_infos_;
  std::unordered_map<InputTypeId, std::unordered_set<NodeTypeId>> input_to_node_type_;
};

// Registers the node types of the format, in the order of their ids.
void InitNodeFactory(NodeFactory& factory);

// The factory of the process, filled when it is first asked for.
std::shared_ptr<const NodeFactory> GetNodeFactory();

}  // namespace scenegraph
