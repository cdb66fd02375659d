#pragma once

#include <memory>

#include "graph/node.h"

namespace ccl {

class Scene;
class ShaderGraph;

// A surface, light or background. It owns its graph, which takes effect with the next reset of the session.
class Shader : public Node {
 public:
  static const NodeType& node_type();
  Shader();
  ~Shader();

  std::unique_ptr<ShaderGraph> graph;

  void set_graph(std::unique_ptr<ShaderGraph> new_graph);
  void tag_update(Scene* scene);
};

}  // namespace ccl
