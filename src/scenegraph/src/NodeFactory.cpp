/*
 * Registers the known node types and creates nodes from them. The infos are gathered from several
 * groups, added to one factory, and indexed by node type, output type, input id and param id.
 * After that the shared factory is handed out as const. Creating a node of an unknown type logs an
 * error and returns null, whereas looking up an unknown info fails a check.
 */
#include "scenegraph/NodeFactory.h"

#include <spdlog/spdlog.h>

#include <map>
#include <utility>

#include "logging/Check.h"
#include "node-types/NodeTypes.h"
#include "scenegraph/Node.h"

namespace scenegraph {

namespace {

std::map<NodeTypeId, NodeInfo> MakeNodeInfos() {
  std::map<NodeTypeId, NodeInfo> infos;
  for (const auto make : {MakeCameraNodeInfos, MakeGeometryNodeInfos, MakeLightNodeInfos, MakeMaterialNodeInfos,
                          MakeRenderNodeInfos, MakeTextureNodeInfos, MakeTransformNodeInfos, MakeValueNodeInfos}) {
    // If two groups describe the same type, the first one stays.
    for (const NodeInfo& info : make()) infos.emplace(info.type, info);
  }
  return infos;
}

}  // namespace

void NodeFactory::AddNodeInfo(NodeInfo info) {
  const NodeTypeId type = info.type;
  // Lists the node under the type it puts out, which is how nodes that fit an input are found.
  input_to_node_type_[info.output].insert(type);
  // Several node types may use the same input id, and the first one added supplies the info here.
  // What holds for a particular node comes from Node::GetInputInfo.
  for (const InputInfo& input : info.inputs) input_infos_.try_emplace(input.id, input);
  for (const ParamInfo& param : info.params) param_infos_.try_emplace(param.id, param);
  // The move comes last, since the lines above still read the info.
  node_infos_.try_emplace(type, std::move(info));
}

std::unique_ptr<Node> NodeFactory::CreateNode(SceneGraph& graph, std::uint32_t id, NodeTypeId type,
                                              const std::string& name) const {
  const auto found = node_infos_.find(type);
  if (found == node_infos_.end()) {
    spdlog::error("Failed to create node with node type id {}.", static_cast<int>(type));
    return nullptr;
  }
  return std::make_unique<Node>(graph, found->second, id, name);
}

std::vector<NodeTypeId> NodeFactory::GetNodeTypeIds() const {
  std::vector<NodeTypeId> types;
  // The types come from the keys, so none appears twice.
  for (const auto& [type, info] : node_infos_) types.push_back(type);
  return types;
}

const NodeInfo& NodeFactory::GetNodeInfo(NodeTypeId type) const {
  const auto found = node_infos_.find(type);
  CHECK(found != node_infos_.end(), "Could not find a node info for type: {}", static_cast<int>(type));
  return found->second;
}

const InputInfo& NodeFactory::GetInputInfo(InputId id) const {
  const auto found = input_infos_.find(id);
  CHECK(found != input_infos_.end(), "Could not find an input info for type: {}", ToString(id));
  return found->second;
}

const ParamInfo& NodeFactory::GetParamInfo(ParamId id) const {
  const auto found = param_infos_.find(id);
  CHECK(found != param_infos_.end(), "Cound not find a param info for type: {}", ToString(id));
  return found->second;
}

const std::unordered_set<NodeTypeId>& NodeFactory::GetNodeTypeIdsForInputType(InputTypeId type) const {
  const auto found = input_to_node_type_.find(type);
  // A type that no registered node puts out fails the check; an empty set is not returned.
  CHECK(found != input_to_node_type_.end(), "Could not find any nodes that satisfy input id {}", ToString(type));
  return found->second;
}

void InitNodeFactory(NodeFactory& factory) {
  for (auto& [type, info] : MakeNodeInfos()) factory.AddNodeInfo(std::move(info));
}

std::shared_ptr<const NodeFactory> GetNodeFactory() {
  // Built on the first call, once even if several threads call together, and shared from then on.
  static const auto kFactory = [] {
    auto factory = std::make_shared<NodeFactory>();
    InitNodeFactory(*factory);
    return factory;
  }();
  return kFactory;
}

}  // namespace scenegraph
