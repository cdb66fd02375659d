/*
 * Fills the unconnected inputs of a node with nodes of each input's default type, then does the
 * same for the nodes just made. A new node is connected to its consumer, gets its value from the
 * input's constraint or configurator, and joins a list of nodes still to be looked at. Inputs that
 * already have a node are left alone, and the search does not go on into that node.
 */
#include <vector>

#include "logging/Check.h"
#include "scenegraph/Node.h"
#include "scenegraph/SceneGraph.h"

namespace scenegraph {

namespace {

Node& CreateDefaultNode(Node& consumer, const InputInfo& input, Node::Index index) {
  Node& node = *consumer.GetParent().MakeNode(*input.default_node_type, "");
  const bool ret = consumer.Connect(input.id, index, node);
  CHECK(ret, "Failed to connect node ({}) at input ({}) with input node ({}).", ToString(consumer.GetTypeId()),
        ToString(input.id), ToString(node.GetTypeId()));

  if (node.IsValueNode()) {
    // A value node takes its default from the constraint, so an input with such a default type
    // must have one.
    node.SetDefaultValueForConstraint(*input.constraint);
  } else if (input.default_node_configurator) {
    // A configurator may fill inputs of the new node itself; the later visit finds them connected
    // and passes over them.
    input.default_node_configurator->ConfigureNode(node);
  }
  return node;
}

}  // namespace

// Comes to an end because no chain of default node types leads back to its start.
void Node::CreateDefaultInputNodes() {
  std::vector<Node*> unfilled = {this};
  while (!unfilled.empty()) {
    Node& node = *unfilled.back();
    unfilled.pop_back();
    node.ForEachInput([&](InputId id, Index index, const Node* connected) {
      const InputInfo& input = node.GetInputInfo(id);
      if (!connected && input.default_node_type) unfilled.push_back(&CreateDefaultNode(node, input, index));
    });
  }
}

void Node::SetDefaultValueForConstraint(const Constraint& constraint) {
  CHECK(GetInfo().IsValueNode(), "Only works for value nodes, this node has type {}", ToString(info_.type));
  // A value node has exactly one param, so the front one decides the type.
  switch (info_.params.front().type) {
    case ParamTypeId::kAffine2d:
      return Set(constraint.GetDefault<cgmath::Affine2d>());
    case ParamTypeId::kAffine3d:
      return Set(constraint.GetDefault<cgmath::Affine3d>());
    case ParamTypeId::kBool:
      return Set(constraint.GetDefault<cgmath::Tuple3<bool>>());
    case ParamTypeId::kFloat:
      return Set(constraint.GetDefault<cgmath::Tuple3<float>>());
    case ParamTypeId::kInt:
      return Set(constraint.GetDefault<cgmath::Tuple3<int>>());
    case ParamTypeId::kString:
      return Set(constraint.GetDefault<std::string>());
    case ParamTypeId::kByte:
    case ParamTypeId::kPath:
      CHECK(false, "No case specified for node of type {}", ToString(info_.type));
  }
}

}  // namespace scenegraph
