/*
 * Builds the graph of a shader from nodes and links, and can write it out as Graphviz text. A link
 * is stored at both ends: an input points to its one source, and an output lists the inputs it
 * feeds. The functions that connect and disconnect keep both ends in step. The graph owns its
 * nodes, and a node's id is its place in the list.
 */
#include "scene/shader_graph.h"

#include <algorithm>
#include <fstream>

#include "scene/shader_nodes.h"

namespace ccl {

ShaderNode::ShaderNode(const NodeType& node_type) : Node(node_type) {
  // The addresses of sockets are kept by links, so both lists get their full length at once.
  inputs.reserve(node_type.inputs.size());
  // Sockets without a link name are plain settings and get no input, so positions here can differ
  // from those in the node type.
  for (const SocketType& socket : node_type.inputs) {
    if (!socket.link_name.empty()) inputs.push_back({&socket, this});
  }
  outputs.reserve(node_type.outputs.size());
  for (const OutputType& socket : node_type.outputs) outputs.push_back({&socket, this, {}});
}

ShaderInput* ShaderNode::input(std::string_view link_name) {
  const auto found =
      std::ranges::find_if(inputs, [&](const ShaderInput& input) { return input.socket->link_name == link_name; });
  return found == inputs.end() ? nullptr : &*found;
}

ShaderOutput* ShaderNode::output(std::string_view link_name) {
  const auto found =
      std::ranges::find_if(outputs, [&](const ShaderOutput& output) { return output.socket->link_name == link_name; });
  return found == outputs.end() ? nullptr : &*found;
}

ShaderGraph::ShaderGraph() { create_node<OutputNode>(); }
ShaderGraph::~ShaderGraph() = default;

void ShaderGraph::take(std::unique_ptr<ShaderNode> node) {
  node->id = static_cast<int>(nodes.size());
  nodes.push_back(std::move(node));
}

// Cutting the old link first keeps an input from staying in the list of its former source. Neither
// pointer may be null.
void ShaderGraph::connect(ShaderOutput* from, ShaderInput* to) {
  disconnect(to);
  to->link = from;
  from->links.push_back(to);
}

void ShaderGraph::disconnect(ShaderOutput* from) {
  // Clears the inputs directly, as disconnecting them one by one would erase from the list during
  // the loop.
  for (ShaderInput* to : from->links) to->link = nullptr;
  from->links.clear();
}

void ShaderGraph::disconnect(ShaderInput* to) {
  if (!to->link) return;
  std::erase(to->link->links, to);
  to->link = nullptr;
}

bool ShaderGraph::dump_graph(const std::string& path) const {
  std::ofstream file(path);
  file << "digraph shader_graph {\n  ranksep=1.5\n  rankdir=LR\n  splines=false\n";
  for (const auto& node : nodes) {
    file << "  node_" << node->id << " [shape=record, label=\"" << node->type->name;
    // A port's number is its position in the vector, found from its address. The links below count
    // in the same way, so they meet the right ports.
    for (const ShaderInput& input : node->inputs)
      file << "|<in_" << &input - node->inputs.data() << ">" << input.socket->link_name;
    for (const ShaderOutput& output : node->outputs)
      file << "|<out_" << &output - node->outputs.data() << ">" << output.socket->link_name;
    file << "\"]\n";
  }
  for (const auto& node : nodes) {
    for (const ShaderInput& input : node->inputs) {
      if (!input.link) continue;
      const ShaderNode& source = *input.link->parent;
      file << "  node_" << source.id << ":out_" << input.link - source.outputs.data() << ":e -> node_" << node->id
           << ":in_" << &input - node->inputs.data() << ":w\n";
    }
  }
  file << "}\n";
  // Flushing first makes a late write error count as well. A file that couldn't be opened also
  // gives false.
  return static_cast<bool>(file.flush());
}

}  // namespace ccl
