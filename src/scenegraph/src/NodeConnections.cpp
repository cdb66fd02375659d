/*
 * Keeps the links between nodes, which are stored twice: the consumer's slot points to its input
 * node, and that node records the consumer with input id and index. Connect and Disconnect change
 * both sides and then tell the graph, so other methods that cut links go through Disconnect. An
 * index without a value means a static input, one with a value an entry of a dynamic input.
 * Connect refuses links that would close a loop, which lets the walk over input nodes come to an
 * end.
 */
#include <queue>
#include <utility>

#include "scenegraph/Node.h"
#include "scenegraph/SceneGraph.h"
#include "scenegraph/SceneGraphError.h"

namespace scenegraph {

namespace {

// Takes a member out of the set under a key, and the key out of the map when that was the last one.
template <class Map, class Member>
void EraseFromSet(Map& map, typename Map::key_type key, Member member) {
  // For an unknown key this adds an empty set, which the next line takes out again.
  map[key].erase(member);
  if (map[key].empty()) map.erase(key);
}

}  // namespace

const Input& Node::GetStaticInput(InputId id) const {
  if (const auto found = static_inputs_.find(id); found != static_inputs_.end()) return found->second;
  throw SceneGraphError("Node of type {} has no static input with id {}.", ToString(info_.type), ToString(id));
}

const std::vector<Input>& Node::GetDynamicInputs(InputId id) const {
  if (const auto found = dynamic_inputs_.find(id); found != dynamic_inputs_.end()) return found->second;
  throw SceneGraphError("Node of type {} has no dynamic input with id {}.", ToString(info_.type), ToString(id));
}

const Input& Node::GetDynamicInput(InputId id, std::size_t index) const {
  if (const std::vector<Input>& entries = GetDynamicInputs(id); index < entries.size()) return entries[index];
  throw SceneGraphError("Node of type {} has no dynamic input with id {} at index {}.", ToString(info_.type),
                        ToString(id), index);
}

const Input& Node::GetSlot(InputId id, Index index) const {
  return index ? GetDynamicInput(id, *index) : GetStaticInput(id);
}

Input& Node::GetSlot(InputId id, Index index) { return const_cast<Input&>(std::as_const(*this).GetSlot(id, index)); }

void Node::AddDynamicInput(InputId id) {
  auto& entries = const_cast<std::vector<Input>&>(GetDynamicInputs(id));
  // The list may move its entries when it grows, so a reference to an entry must not be kept
  // across this call.
  entries.emplace_back(GetInputInfo(id));
}

void Node::AddDynamicInputs(InputId id, std::size_t count) {
  for (; count > 0; --count) AddDynamicInput(id);
}

void Node::RemoveLastDynamicInput(InputId id) {
  const std::size_t count = GetDynamicInputCount(id);
  if (count == 0) throw SceneGraphError("Cannot remove input with id {}, the list of inputs is empty.", ToString(id));

  // The connected node must forget this slot before it goes, or its record would name an index
  // that no longer exists. Removing from the end keeps the other recorded indexes right.
  Disconnect(id, count - 1);
  dynamic_inputs_.at(id).pop_back();
}

void Node::RemoveAllDynamicInputs(InputId id) {
  for (std::size_t count = GetDynamicInputCount(id); count > 0; --count) RemoveLastDynamicInput(id);
}

bool Node::CanConnect(InputId id, const Node& node) const {
  // Tests the type only and is false for dynamic inputs. Connect can still refuse the node because
  // of a loop.
  return HasStaticInput(id) && GetStaticInput(id).CanConnect(node);
}

bool Node::Connect(InputId id, Index index, Node& node) {
  // Feeds returns early for a node without consumers, so it would not catch a node connected to
  // itself.
  if (node == *this) return false;

  Input& slot = GetSlot(id, index);
  // Repeating a connection succeeds without a second record or a message to the graph.
  if (slot.node == &node) return true;
  // If B already has A as an input, connecting B to an input of A fails here.
  if (!slot.CanConnect(node) || Feeds(node)) return false;

  // The replaced node drops its record while the slot still points to it.
  if (slot.node) slot.node->RemoveOutputNode({this, id, index});
  slot.node = &node;
  node.AddOutputNode({this, id, index});
  graph_.OnConnect({this, &node, id, index});
  return true;
}

// Directly or through other nodes.
bool Node::Feeds(const Node& node) const {
  // Without this, a long chain that is connected from its far end would be walked anew for each link.
  if (GetOutputNodeCount() == 0) return false;

  std::unordered_set<const Node*> seen;
  node.WalkNodeTree([&](const Node& visited) {
    // A node reached along two paths is expanded once, which keeps heavily shared inputs from
    // being walked again and again.
    if (!seen.insert(&visited).second) return WalkBehavior::kSkipInputs;
    return visited == *this ? WalkBehavior::kStop : WalkBehavior::kContinue;
  });
  // The set doubles as the result: this node is in it exactly when the walk has reached it.
  return seen.contains(this);
}

void Node::Disconnect(InputId id, Index index) {
  // The slot is empty before the graph hears of it. An empty slot brings no message.
  Node* const former = std::exchange(GetSlot(id, index).node, nullptr);
  if (!former) return;

  former->RemoveOutputNode({this, id, index});
  graph_.OnDisconnect({this, former, id, index});
}

void Node::DisconnectAll() {
  // Disconnect empties slots but leaves the lists at their length, so it can run during the visit.
  ForEachStaticInput([this](InputId id, Node*) { Disconnect(id); });
  ForEachDynamicInput([this](InputId id, std::size_t index, Node*) { Disconnect(id, index); });
}

void Node::DisconnectFromAllOutputNodes() {
  // The loop runs over a copy, because each Disconnect erases from the output maps of this node.
  for (const auto& [consumer, id, index] : GetOutputInfos()) consumer->Disconnect(id, index);
}

void Node::AddOutputNode(const OutputInfo& output) {
  if (output.index) {
    // One consumer may use this node several times: entries 0 and 2 of the same input give the set
    // {0, 2} under that consumer and id.
    dynamic_output_nodes_[output.node][output.input_id].insert(*output.index);
  } else {
    static_output_nodes_[output.node].insert(output.input_id);
  }
}

void Node::RemoveOutputNode(const OutputInfo& output) {
  if (output.index) {
    auto& inputs = dynamic_output_nodes_[output.node];
    EraseFromSet(inputs, output.input_id, *output.index);
    // Emptied consumers must go, since HasOutputNode only looks for the key.
    if (inputs.empty()) dynamic_output_nodes_.erase(output.node);
  } else {
    EraseFromSet(static_output_nodes_, output.node, output.input_id);
  }
}

bool Node::HasOutputNode(const Node& node) const {
  Node* const key = const_cast<Node*>(&node);
  return static_output_nodes_.contains(key) || dynamic_output_nodes_.contains(key);
}

std::unordered_set<Node*> Node::GetOutputNodes() const {
  std::unordered_set<Node*> consumers;
  // A consumer that uses this node at several inputs appears once here, but once per input in
  // GetOutputInfos.
  for (const OutputInfo& output : GetOutputInfos()) consumers.insert(output.node);
  return consumers;
}

std::vector<Node::OutputInfo> Node::GetOutputInfos() const {
  std::vector<OutputInfo> outputs;
  for (const auto& [consumer, ids] : static_output_nodes_) {
    for (const InputId id : ids) outputs.push_back({consumer, id, std::nullopt});
  }
  for (const auto& [consumer, inputs] : dynamic_output_nodes_) {
    for (const auto& [id, indexes] : inputs) {
      for (const std::size_t index : indexes) outputs.push_back({consumer, id, index});
    }
  }
  return outputs;
}

void Node::ForEachInput(const std::function<void(InputId, Index, Node*)>& visit) const {
  for (const InputInfo& input : info_.inputs) {
    if (!input.is_dynamic) {
      // Empty slots are visited too, with a null node.
      visit(input.id, std::nullopt, GetStaticInput(input.id).node);
      continue;
    }
    const std::vector<Input>& entries = GetDynamicInputs(input.id);
    for (std::size_t index = 0; index < entries.size(); ++index) visit(input.id, index, entries[index].node);
  }
}

void Node::ForEachStaticInput(const std::function<void(InputId, Node*)>& visit) const {
  ForEachInput([&](InputId id, Index index, Node* node) {
    if (!index) visit(id, node);
  });
}

void Node::ForEachDynamicInput(const std::function<void(InputId, std::size_t, Node*)>& visit) const {
  ForEachInput([&](InputId id, Index index, Node* node) {
    // This asks whether there is an index, so entry 0 counts as well.
    if (index) visit(id, *index, node);
  });
}

// Goes breadth first, starting with this node. A node with two consumers in the tree is visited
// twice unless the visitor returns kSkipInputs for it. The visitor must not destroy a node and
// then return kContinue, as its inputs are read next.
void Node::WalkNodeTree(const std::function<WalkBehavior(Node&)>& visit) {
  std::queue<Node*> waiting;
  for (waiting.push(this); !waiting.empty(); waiting.pop()) {
    const WalkBehavior behavior = visit(*waiting.front());
    if (behavior == WalkBehavior::kStop) return;
    if (behavior == WalkBehavior::kSkipInputs) continue;

    waiting.front()->ForEachInput([&](InputId, Index, Node* node) {
      if (node) waiting.push(node);
    });
  }
}

void Node::WalkNodeTree(const std::function<WalkBehavior(const Node&)>& visit) const {
  // The visitor still receives a const node, so the cast does not let it change anything.
  const_cast<Node*>(this)->WalkNodeTree([&](Node& node) { return visit(node); });
}

}  // namespace scenegraph
