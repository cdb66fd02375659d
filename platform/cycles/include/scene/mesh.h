#pragma once

#include "scene/geometry.h"

namespace ccl {

// Triangles that objects place in the scene.
//
// Sockets: "triangles" (3 vertex indices each), "shader" (index into "used_shaders" for each triangle, -1 for none),
// "smooth" (for each triangle), "used_shaders", and the optional attributes "N" (a normal for each vertex), "uv",
// "tangent" and "tangent_sign" (one for each triangle corner). An attribute of a wrong length counts as absent.
class Mesh : public Geometry {
 public:
  static const NodeType& node_type();
  Mesh() : Geometry(node_type(), MESH) {}

  array<float3> verts;
  array<int> triangles;
  array<int> shader;
  array<bool> smooth;
  array<float3> normal;
  array<float2> uv;
  array<float3> tangent;
  array<float> tangent_sign;

  void clear(bool preserve_shaders = false);
  void reserve_mesh(int vertex_count, int triangle_count);
  void add_vertex(float3 position);
  std::size_t num_triangles() const { return triangles.size() / 3; }

  void tag_update(Scene* scene, bool rebuild);
};

}  // namespace ccl
