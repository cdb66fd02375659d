#pragma once

#include "graph/node.h"

namespace ccl {

class Scene;

// What an object can place in the scene: a mesh or a light.
class Geometry : public Node {
 public:
  enum Type { MESH, LIGHT };

  const Type geometry_type;
  array<Shader*> used_shaders;

  bool is_mesh() const { return geometry_type == MESH; }
  bool is_light() const { return geometry_type == LIGHT; }

 protected:
  Geometry(const NodeType& node_type, Type type) : Node(node_type), geometry_type(type) {}
};

}  // namespace ccl
