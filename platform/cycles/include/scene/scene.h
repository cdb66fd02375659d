#pragma once

#include <memory>
#include <set>
#include <type_traits>
#include <vector>

#include "scene/background.h"
#include "scene/camera.h"
#include "scene/film.h"
#include "scene/image.h"
#include "scene/integrator.h"
#include "scene/light.h"
#include "scene/mesh.h"
#include "scene/object.h"
#include "scene/pass.h"
#include "scene/shader.h"
#include "util/thread.h"

namespace ccl {

enum ShadingSystem { SHADINGSYSTEM_OSL, SHADINGSYSTEM_SVM };
enum BVHLayout { BVH_LAYOUT_EMBREE };
enum BVHType { BVH_TYPE_DYNAMIC, BVH_TYPE_STATIC };
enum CurveShapeType { CURVE_RIBBON, CURVE_THICK };

// Accepted as the library's users set them. Embree decides about the rest by itself.
struct SceneParams {
  ShadingSystem shadingsystem = SHADINGSYSTEM_SVM;
  BVHLayout bvh_layout = BVH_LAYOUT_EMBREE;
  BVHType bvh_type = BVH_TYPE_DYNAMIC;
  bool use_bvh_spatial_split = false;
  bool use_bvh_compact_structure = true;
  bool use_bvh_unaligned_nodes = true;
  int num_bvh_time_steps = 0;
  int hair_subdivisions = 3;
  CurveShapeType hair_shape = CURVE_RIBBON;
  int texture_limit = 0;
  bool background = true;
};

// Everything that is rendered, as nodes. Whoever changes it holds the mutex; the session takes over the changes at its
// next reset and never touches a node otherwise, so that deleting one is always safe.
class Scene {
 public:
  explicit Scene(const SceneParams& params);
  ~Scene();

  const SceneParams params;
  thread_mutex mutex;

  std::vector<Shader*> shaders;  // in the order in which they were made
  std::vector<Geometry*> geometry;
  std::vector<Object*> objects;
  std::vector<Pass*> passes;

  // These exist as long as the scene.
  const std::unique_ptr<Camera> camera;
  const std::unique_ptr<Film> film;
  const std::unique_ptr<Background> background;
  const std::unique_ptr<Integrator> integrator;
  const std::unique_ptr<ImageManager> image_manager;
  Shader* const default_surface;     // diffuse, for triangles without a shader
  Shader* const default_background;  // black until it gets a graph

  // Mesh, Light, Object, Shader or Pass.
  template <class T>
  T* create_node() {
    T* node = new T;
    if constexpr (std::is_base_of_v<Geometry, T>) {
      add(geometry, static_cast<Geometry*>(node));
    } else {
      add(list<T>(), node);
    }
    if constexpr (std::is_same_v<T, Object>) node->instance_index = take_instance_index();
    return node;
  }

  void delete_node(Mesh* node);
  void delete_node(Light* node);
  void delete_node(Object* node);
  void delete_node(Pass* node);
  // A deleted shader only loses its users: the node stays, since triangles may still refer to it.
  void delete_node(Shader* node);

  template <class T>
  void delete_nodes(const std::set<T*>& nodes, const Scene*) {
    for (T* node : nodes) delete_node(node);
  }

  // More than any object's instance index.
  std::size_t instance_count() const { return objects.size() + free_instance_indices_.size(); }
  const std::vector<std::uint32_t>& free_instance_indices() const { return free_instance_indices_; }

  // Logs how long each part of an update takes.
  void enable_update_stats() { update_stats = true; }
  bool update_stats = false;

 private:
  template <class T>
  std::vector<T*>& list() {
    if constexpr (std::is_same_v<T, Object>) return objects;
    if constexpr (std::is_same_v<T, Shader>) return shaders;
    if constexpr (std::is_same_v<T, Pass>) return passes;
  }
  template <class T>
  static void add(std::vector<T*>& nodes, T* node) {
    node->scene_index_ = static_cast<std::uint32_t>(nodes.size());
    nodes.push_back(node);
  }
  template <class T>
  static void remove(std::vector<T*>& nodes, T* node);
  std::uint32_t take_instance_index();

  std::vector<std::uint32_t> free_instance_indices_;
};

}  // namespace ccl
