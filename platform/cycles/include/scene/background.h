#pragma once

#include "graph/node.h"

namespace ccl {

class Scene;

class Background : public Node {
 public:
  static const NodeType& node_type();
  Background() : Node(node_type()) {}

  // Camera rays that leave the scene give alpha 0. The background still lights it.
  bool transparent = false;
  bool use_shader = true;
  Shader* shader = nullptr;  // null: the scene's default background

  void tag_update(Scene* scene);
};

}  // namespace ccl
