#pragma once

#include "graph/node.h"

namespace ccl {

class Scene;

// Places a geometry in the scene. There can be a million of these, so they hold nothing but their values.
class Object : public Node {
 public:
  static const NodeType& node_type();
  Object() : Node(node_type()) {}

  // From a pool: the standard allocator would add a seventh to their size.
  static void* operator new(std::size_t size);
  static void operator delete(void* memory, std::size_t size);

  Transform tfm;
  Geometry* geometry = nullptr;
  // Covers the triangles that have no shader of their own. Null: the scene's default surface.
  Shader* shader = nullptr;
  // What the texture coordinates of those triangles are multiplied by.
  float shader_scale_u = 1, shader_scale_v = 1;
  int visibility = kVisibleToAll;

  // Unlike the place in the scene's list it stays while others are deleted, so that what was built from them stays too.
  std::uint32_t instance_index = 0;

  void tag_update(Scene* scene);

  static constexpr int kVisibleToAll = 0x7ff;
  static constexpr int kVisibleToCamera = 0x001;
};

}  // namespace ccl
