/*
 * Copies whole graphs or single node trees and puts one node in the place of another. Copying
 * takes two passes: CopyNode first makes each node without its inputs and records it in a table
 * from source to copy, then ConnectLikeTheSources wires the copies by that table. Replacing hands
 * the consumers of the old node to the new one and leaves the old node in the graph.
 */
#include <unordered_map>
#include <vector>

#include "logging/Check.h"
#include "scenegraph/SceneGraph.h"

namespace scenegraph {

namespace {

// Of each source node, its copy.
using Copies = std::unordered_map<const Node*, Node*>;

void CopySharedParams(const Node& source, Node& target) {
  for (const ParamInfo& param : source.GetInfo().params) {
    // Two nodes of one type share all parameters, but Replace also passes nodes of different
    // types, where the rest is skipped.
    if (!target.HasParam(param.id)) continue;

    if (param.is_array) {
      target.GetArrayParam(param.id).Copy(source.GetArrayParam(param.id));
    } else {
      target.GetParam(param.id).Copy(source.GetParam(param.id));
    }
  }
}

void ConnectLikeTheSources(const Copies& copies) {
  for (const auto& [source, copy] : copies) {
    Node* const dst_node = copy;
    source->ForEachInput([&](InputId id, Node::Index index, const Node* input_node) {
      // Comes before the test for a missing node, so that an open slot takes up its index too and
      // the later ones keep theirs.
      if (index) dst_node->AddDynamicInput(id);
      if (!input_node) return;

      // Holds because both callers put every input node of a copied node into the table first.
      CHECK(copies.contains(input_node), "Could not find source node with id: {}", input_node->GetId());
      CHECK(dst_node->Connect(id, index, *copies.at(input_node)), "");
    });
  }
}

// An input that is static on one type and dynamic on the other is not the same input.
void ConnectSharedInputs(const Node& source, Node& target) {
  source.ForEachInput([&](InputId id, Node::Index index, Node* input_node) {
    if (index ? !target.HasDynamicInput(id) : !target.HasStaticInput(id)) return;

    if (index) target.AddDynamicInput(id);
    // The input node itself is shared, not copied. A refused connection is let pass, whereas
    // between copies of the same type it fails a check.
    if (input_node) target.Connect(id, index, *input_node);
  });
}

}  // namespace

// All but the inputs, which need the other copies.
Node& SceneGraph::CopyNode(const Node& source, std::uint32_t id) {
  // The id must be free in this graph. Observers hear of the new node here, before its parameters
  // are set.
  Node& copy = *MakeNodeInternal(source.GetTypeId(), id, source.GetName());
  CopySharedParams(source, copy);
  copy.user_attributes_ = source.user_attributes_;
  if (source.HasUserData()) copy.SetUserData(source.GetUserData());
  return copy;
}

std::shared_ptr<SceneGraph> SceneGraph::Copy() const {
  auto copy = std::make_shared<SceneGraph>();
  ClearAndCopyTo(*copy);
  return copy;
}

void SceneGraph::ClearAndCopyTo(SceneGraph& destination) const {
  // Clearing the destination would otherwise wipe out the source.
  if (&destination == this) return;

  destination.Clear();
  Copies copies;
  for (const auto& [id, node] : nodes_) copies[node.get()] = &destination.CopyNode(*node, id);
  ConnectLikeTheSources(copies);
  // The copies kept their ids without advancing the counter, which Clear() set to 1. Left there,
  // the next MakeNode could ask for an id already taken.
  destination.next_id_ = next_id_;
}

Node* SceneGraph::CopyNodeTree(const Node& root_node) {
  CHECK(&root_node.GetParent() != this, "Cannot copy a node tree into the same graph.");

  Copies copies = {{&root_node, nullptr}};
  std::vector<const Node*> waiting = {&root_node};
  while (!waiting.empty()) {
    const Node& source = *waiting.back();
    waiting.pop_back();
    // Ids come from this graph's counter, since those of the source may be in use here. The
    // assignment fills the null entry made when the node was queued.
    copies[&source] = &CopyNode(source, next_id_++);
    source.ForEachInput([&](InputId, Node::Index, const Node* input_node) {
      // The entry is made on queuing, not on copying, so a node used by several others is copied
      // once.
      if (input_node && copies.try_emplace(input_node).second) waiting.push_back(input_node);
    });
  }
  ConnectLikeTheSources(copies);
  return copies[&root_node];
}

bool SceneGraph::AreReplaceable(NodeTypeId a, NodeTypeId b) const {
  return GetNodeInfo(a).output == GetNodeInfo(b).output;
}

Node* SceneGraph::Replace(Node& old_node, NodeTypeId new_node_type) {
  CHECK(AreReplaceable(old_node.GetTypeId(), new_node_type), "Cannot replace node of type {} with node of type {}",
        ToString(old_node.GetTypeId()), ToString(new_node_type));

  Node* const new_node = MakeNode(new_node_type, old_node.GetName());
  Replace(old_node, *new_node, true);
  return new_node;
}

void SceneGraph::Replace(Node& old_node, Node& new_node, bool carry_over) {
  CHECK(AreReplaceable(old_node.GetTypeId(), new_node.GetTypeId()),
        "Cannot replace node of type {} with node of type {}", ToString(old_node.GetTypeId()),
        ToString(new_node.GetTypeId()));
  if (old_node == new_node) return;

  if (carry_over) {
    CopySharedParams(old_node, new_node);
    ConnectSharedInputs(old_node, new_node);
    // Runs after the shared inputs are connected, so those are already taken when the defaults are
    // made.
    new_node.CreateDefaultInputNodes();
  }
  for (const auto& [consumer, id, index] : old_node.GetOutputInfos()) {
    // The consumer gets the new node at the same input and index, so the order of a dynamic input
    // is kept.
    consumer->Disconnect(id, index);
    consumer->Connect(id, index, new_node);
  }
  // The new node gives up its own user data even if the old one has none to pass on.
  new_node.ClearUserData();
  if (old_node.HasUserData()) new_node.SetUserData(old_node.GetUserData());
  // The old node is still alive here and may be destroyed by the caller afterwards.
  NotifyObservers([&](ISceneGraphObserver& observer) { observer.OnNodeReplaced(old_node, new_node); });
}

}  // namespace scenegraph
