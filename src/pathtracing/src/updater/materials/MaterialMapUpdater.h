#pragma once

#include <optional>
#include <unordered_set>

#include "updater/EntityMap.h"
#include "util/UUID.h"
#include "world/rendering/RenderData.h"

namespace engine {

// Gives triangles and objects the shaders of their materials. A triangle's own material beats that of the object.
class MaterialMapUpdater {
 public:
  using Meshes = world::RenderData::Table<world::Mesh>;
  using Objects = world::RenderData::Table<world::Object>;
  using MeshMap = EntityMap<util::UUID, ccl::Mesh>;
  using ShaderMap = EntityMap<util::UUID, ccl::Shader>;
  using ObjectMap = EntityMap<util::UUID, ccl::Object>;

  // What to look at. No set means all.
  struct Selection {
    std::optional<std::unordered_set<util::UUID>> meshes;
    std::optional<std::unordered_set<util::UUID>> objects;
  };

  explicit MaterialMapUpdater(ccl::Scene& scene) : scene_(scene) {}

  void Update(const Meshes& meshes, const Objects& objects, const MeshMap& mesh_map, const ShaderMap& shader_map,
              const ObjectMap& object_map, const Selection& selection);

  void UpdateMesh(const world::Mesh& mesh, ccl::Mesh& target, const ShaderMap& shader_map);
  void UpdateObject(const world::Object& object, ccl::Object& target, const ShaderMap& shader_map);

 private:
  ccl::Scene& scene_;
};

}  // namespace engine
