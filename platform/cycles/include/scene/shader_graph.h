#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "graph/node.h"

namespace ccl {

class ShaderCompiler;
class ShaderNode;
class ShaderValue;
struct ShaderOutput;

struct ShaderInput {
  const SocketType* socket;
  ShaderNode* parent;
  ShaderOutput* link = nullptr;
};

struct ShaderOutput {
  const OutputType* socket;
  ShaderNode* parent;
  std::vector<ShaderInput*> links;
};

class ShaderNode : public Node {
 public:
  virtual ~ShaderNode() = default;
  ShaderNode(const ShaderNode&) = delete;
  ShaderNode& operator=(const ShaderNode&) = delete;

  int id = -1;  // place in the graph, -1 until the node was added to one

  // By the displayed name. Null if there is none of that name.
  ShaderInput* input(std::string_view link_name);
  ShaderOutput* output(std::string_view link_name);
  ShaderOutput* first_output() { return &outputs.front(); }

  std::vector<ShaderInput> inputs;
  std::vector<ShaderOutput> outputs;

  // Add to the program of a shader what computes one output of this node, or what a closure does to light of this
  // weight.
  virtual ShaderValue compile_value(ShaderCompiler& compiler, std::size_t output) const;
  virtual void compile_closure(ShaderCompiler& compiler, const ShaderValue& weight) const;

 protected:
  explicit ShaderNode(const NodeType& node_type);
};

// Nodes and the links between them, and the output node that they lead to.
class ShaderGraph {
 public:
  ShaderGraph();
  ~ShaderGraph();

  template <class T>
  T* create_node() {
    return add_node(std::make_unique<T>());
  }
  template <class T>
  T* add_node(std::unique_ptr<T> node) {
    T* added = node.get();
    take(std::move(node));
    return added;
  }

  // An input has one link: a new one replaces it. Sockets of this graph only.
  void connect(ShaderOutput* from, ShaderInput* to);
  void disconnect(ShaderOutput* from);
  void disconnect(ShaderInput* to);

  // The node with the inputs "Surface", "Volume" and "Displacement"; only "Surface" is rendered.
  ShaderNode* output() const { return nodes.front().get(); }

  // Writes the graph as Graphviz text. False if the file can't be written.
  bool dump_graph(const std::string& path) const;

  std::vector<std::unique_ptr<ShaderNode>> nodes;

 private:
  void take(std::unique_ptr<ShaderNode> node);
};

}  // namespace ccl
