#pragma once

#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "cgmath/Affine3d.h"
#include "cgmath/Bounds.h"
#include "picking/EmbreeHelpers.h"
#include "util/UUID.h"
#include "world/rendering/RenderData.h"
#include "world/scene/PinholeCamera.h"

namespace engine {

// The visible objects of a snapshot as rays meet them. Scattered copies are left out.
class PickScene {
 public:
  using Meshes = world::RenderData::Part<world::RenderData::Table<world::Mesh>>;
  using Objects = world::RenderData::Part<world::RenderData::Table<world::Object>>;
  using MeshPointer = std::shared_ptr<const world::TriangleMesh>;

  // An object in the scene.
  struct Instance {
    MeshPointer mesh;
    std::optional<util::UUID> material_id;
    cgmath::Affine3d object_to_world;
    cgmath::Bounds3f bounds;  // in the world
  };
  struct Hit {
    const Instance& instance;
    std::size_t triangle = 0;
    float u = 0.0f, v = 0.0f;  // weights of the triangle's second and third vertex
    float distance = 0.0f;     // metres
    cgmath::Normal3f normal;   // in the space of the mesh, of any length
  };

  PickScene();

  // Only takes the tables. Frames shouldn't have to wait for picks that nobody asks for.
  void Update(const Meshes& meshes, const Objects& objects);
  // Makes the scene ready for what follows, unless it is.
  void Prepare();
  // Whether that takes no more than a frame.
  bool IsQuicklyPrepared() const;

  std::optional<Hit> Intersect(const world::CameraRay& ray) const;
  // Zero for an empty scene.
  const cgmath::Bounds3f& GetBounds() const { return bounds_; }

 private:
  // The Embree scene reads the arrays of the mesh. It is null for a mesh that can't be shown.
  struct MeshScene {
    MeshPointer mesh;
    embree::SharedScene scene;
    cgmath::Bounds3f bounds;
  };

  void PrepareMesh(util::UUID id, MeshScene& entry) const;
  void Place(const world::Object& object, const MeshScene& mesh);

  Meshes meshes_ = std::make_shared<Meshes::element_type>();
  Objects objects_ = std::make_shared<Objects::element_type>();

  embree::EmbreeHelpers embree_;
  // By the triangles, so that a mesh is converted once, however many objects show it and however often they move.
  std::unordered_map<const world::TriangleMesh*, MeshScene> mesh_scenes_;
  std::vector<Instance> instances_;  // by the id that Embree knows them by
  embree::SharedScene scene_;        // null while it isn't ready; released before the meshes that it shows
  cgmath::Bounds3f bounds_{{}, {}};
};

}  // namespace engine
