/*
 * Fills and clears meshes, fits the camera's view to the image and allocates objects. Edits to a
 * mesh or to a shader's graph end with tag_modified. ScenePacker looks for that mark to decide
 * which nodes to convert again.
 */
#include <tbb/tbb_allocator.h>

#include "scene/scene.h"
#include "scene/shader_graph.h"

namespace ccl {

// The shorter side of the image spans -1 to 1 and the longer one grows with the aspect ratio: 1920
// by 1080 gives 1.78 by 1, and 1080 by 1920 gives 1 by 1.78. Sizes below 1 count as 1, so neither
// division meets a zero.
void Camera::compute_auto_viewplane() {
  const float width = static_cast<float>(std::max(full_width, 1));
  const float height = static_cast<float>(std::max(full_height, 1));
  const float half_width = std::max(width / height, 1.0f);
  const float half_height = std::max(height / width, 1.0f);
  set("viewplane.left", -half_width);
  set("viewplane.right", half_width);
  set("viewplane.bottom", -half_height);
  set("viewplane.top", half_height);
}

// The triangles' shader indices go in either case; preserve_shaders keeps only the list they point
// into.
void Mesh::clear(bool preserve_shaders) {
  verts.clear();
  triangles.clear();
  shader.clear();
  smooth.clear();
  normal.clear();
  uv.clear();
  tangent.clear();
  tangent_sign.clear();
  if (!preserve_shaders) used_shaders.clear();
  tag_modified();
}

// Negative counts become 0 before the cast, which would otherwise turn them into huge sizes.
void Mesh::reserve_mesh(int vertex_count, int triangle_count) {
  // One more, since vectors of four floats are read at the end.
  verts.write().reserve(static_cast<std::size_t>(std::max(vertex_count, 0)) + 1);
  triangles.write().reserve(static_cast<std::size_t>(std::max(triangle_count, 0)) * 3);
}

void Mesh::add_vertex(float3 position) {
  verts.write().push_back(position);
  tag_modified();
}

Shader::Shader() : Node(node_type()) {}
Shader::~Shader() = default;

void Shader::set_graph(std::unique_ptr<ShaderGraph> new_graph) {
  graph = std::move(new_graph);
  tag_modified();
}

void* Object::operator new(std::size_t size) { return tbb::tbb_allocator<std::byte>().allocate(size); }

// The size has to be the one that operator new got, as the allocator takes memory back by count.
void Object::operator delete(void* memory, std::size_t size) {
  tbb::tbb_allocator<std::byte>().deallocate(static_cast<std::byte*>(memory), size);
}

// The next reset looks at every node that is modified, so a tag needs nothing but that mark.
void Mesh::tag_update(Scene*, bool) { tag_modified(); }
void Light::tag_update(Scene*) { tag_modified(); }
void Object::tag_update(Scene*) { tag_modified(); }
void Background::tag_update(Scene*) { tag_modified(); }
void Shader::tag_update(Scene*) { tag_modified(); }

}  // namespace ccl
