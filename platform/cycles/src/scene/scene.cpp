/*
 * Sets up a scene with its default shaders, and removes and frees its nodes. The lists hold raw
 * pointers that the scene owns, and a node knows its place in its list, so removal is quick but
 * changes the order. Objects also have an instance index, which stays the same when they move in
 * the list and is handed out again after they are deleted.
 */
#include "scene/scene.h"

#include "scene/shader_graph.h"
#include "scene/shader_nodes.h"

namespace ccl {

Scene::Scene(const SceneParams& scene_params)
    : params(scene_params),
      camera(std::make_unique<Camera>()),
      film(std::make_unique<Film>()),
      background(std::make_unique<Background>()),
      integrator(std::make_unique<Integrator>()),
      image_manager(std::make_unique<ImageManager>()),
      default_surface(create_node<Shader>()),
      default_background(create_node<Shader>()) {
  auto surface = std::make_unique<ShaderGraph>();
  surface->connect(surface->create_node<DiffuseBsdfNode>()->output("BSDF"), surface->output()->input("Surface"));
  default_surface->name = ustring("default_surface");
  default_surface->set_graph(std::move(surface));
  default_surface->reference();

  default_background->name = ustring("default_background");
  default_background->reference();
}

Scene::~Scene() {
  for (Object* node : objects) delete node;
  for (Pass* node : passes) delete node;
  for (Shader* node : shaders) delete node;
  for (Geometry* node : geometry) {
    if (node->is_mesh()) {
      delete static_cast<Mesh*>(node);
    } else {
      delete static_cast<Light*>(node);
    }
  }
}

// Fills the gap with the last node: taking B out of A, B, C, D leaves A, D, C, and D takes over
// index 1. The node must be in the list; if it is the last one, the two assignments change
// nothing.
template <class T>
void Scene::remove(std::vector<T*>& nodes, T* node) {
  nodes.back()->scene_index_ = node->scene_index_;
  nodes[node->scene_index_] = nodes.back();
  nodes.pop_back();
}

// Expects the new object to be in the list already: the fourth one makes the size 4 and gets index
// 3, unless a deleted object left an index to reuse.
std::uint32_t Scene::take_instance_index() {
  if (free_instance_indices_.empty()) return static_cast<std::uint32_t>(objects.size() - 1);
  const std::uint32_t index = free_instance_indices_.back();
  free_instance_indices_.pop_back();
  return index;
}

void Scene::delete_node(Mesh* node) {
  remove(geometry, static_cast<Geometry*>(node));
  delete node;
}

void Scene::delete_node(Light* node) {
  remove(geometry, static_cast<Geometry*>(node));
  delete node;
}

void Scene::delete_node(Object* node) {
  free_instance_indices_.push_back(node->instance_index);
  remove(objects, node);
  // With no objects left, numbering starts at 0 again instead of going through the old indices.
  if (objects.empty()) free_instance_indices_ = {};
  delete node;
}

void Scene::delete_node(Pass* node) {
  remove(passes, node);
  delete node;
}

// Only the count is reset. The shader stays in the list, so the scene indices of the other
// shaders, and the packer's programs that are stored by them, keep their meaning.
void Scene::delete_node(Shader* node) { node->clear_reference_count(); }

}  // namespace ccl
