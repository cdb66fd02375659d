#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "scenegraph/ISceneGraphObserver.h"
#include "scenegraph/Node.h"
#include "scenegraph/NodeFactory.h"

namespace scenegraph {

// Owns nodes, gives them their ids, finds them and tells observers of their changes. For one thread at a time.
class SceneGraph {
 public:
  using NodeSet = std::unordered_set<Node*>;

  SceneGraph() = default;
  SceneGraph(const SceneGraph&) = delete;
  ~SceneGraph();

  // As new: without nodes and without observers, who still hear of the disconnections.
  void Clear();

  // Ids count from 1 and are never used again. Null only for a type outside of the enumeration.
  Node* MakeNode(NodeTypeId type, const std::string& name);
  void DestroyNode(Node& node);
  // Destroys the root and what feeds it, except for nodes with several consumers and all behind those.
  void DestroyNodeTree(Node& root, NodeSet* destroyed = nullptr);

  // Queries, in no particular order

  Node* GetNodeById(std::uint32_t id);
  const Node* GetNodeById(std::uint32_t id) const;
  void Apply(const std::function<void(Node&)>& function);
  void ApplyConst(const std::function<void(const Node&)>& function) const;
  // Appends the nodes that feed no other.
  void GetRootNodes(std::vector<const Node*>& roots) const;
  NodeSet FindNodesByTypeId(NodeTypeId type) const;
  NodeSet FindNodesByOutputTypeId(InputTypeId type) const;
  NodeSet FindNodesByName(const std::string& name) const;
  Node* FindAnyNodeByName(const std::string& name) const;
  NodeSet FindNodesByUserData(void* data) const;
  Node* FindAnyNodeByUserData(void* data) const;

  const NodeInfo& GetNodeInfo(NodeTypeId type) const { return node_factory_->GetNodeInfo(type); }
  const InputInfo& GetInputInfo(InputId id) const { return node_factory_->GetInputInfo(id); }
  const ParamInfo& GetParamInfo(ParamId id) const { return node_factory_->GetParamInfo(id); }
  const std::unordered_set<NodeTypeId>& GetNodeTypeIdsForInputType(InputTypeId type) const {
    return node_factory_->GetNodeTypeIdsForInputType(type);
  }

  // Copying and replacing

  // With the same ids, and without the observers.
  std::shared_ptr<SceneGraph> Copy() const;
  void ClearAndCopyTo(SceneGraph& destination) const;
  // Copies a node of another graph and all that feeds it into this one, under new ids.
  Node* CopyNodeTree(const Node& root_node);

  bool AreReplaceable(NodeTypeId a, NodeTypeId b) const;
  // Moves the old node's consumers to the new one, and with `carry_over` gives that the parameters and inputs that both
  // have. The old node stays in the graph.
  void Replace(Node& old_node, Node& new_node, bool carry_over);
  Node* Replace(Node& old_node, NodeTypeId new_node_type);

  // Observers

  void AddObserver(ISceneGraphObserver& observer) { observers_.insert(&observer); }
  void RemoveObserver(ISceneGraphObserver& observer) { observers_.erase(&observer); }
  bool HasObserver(ISceneGraphObserver& observer) const { return observers_.contains(&observer); }
  // Observers see the changes between these two as one. They nest.
  void StartChange();
  void EndChange();

 private:
  // What nodes report
  friend class Node;
  void OnNameChanged(Node& node, const std::string& old_name);
  void OnParamChanged(Node& node, ParamId id);
  void OnConnect(const ISceneGraphObserver::ConnectionEvent& event);
  void OnDisconnect(const ISceneGraphObserver::ConnectionEvent& event);
  void AddUserData(Node& node);
  void RemoveUserData(Node& node);

  Node* MakeNodeInternal(NodeTypeId type, std::uint32_t id, const std::string& name);
  Node& CopyNode(const Node& source, std::uint32_t id);
  void RemoveFromNameIndex(Node& node, const std::string& name);
  void DestroyAllNodes();
  void NotifyObservers(const std::function<void(ISceneGraphObserver&)>& notify);
  void ForEachObserver(const std::function<void(ISceneGraphObserver&)>& notify);

  std::uint32_t next_id_ = 1;
  std::uint32_t change_depth_ = 0;
  std::shared_ptr<const NodeFactory> node_factory_ = GetNodeFactory();
  std::unordered_map<std::uint32_t, std::unique_ptr<Node>> nodes_;
  std::unordered_map<std::string, NodeSet> name_to_nodes_;
  std::unordered_set<ISceneGraphObserver*> observers_;
  std::unordered_map<void*, NodeSet> user_data_to_nodes_;
};

}  // namespace scenegraph
