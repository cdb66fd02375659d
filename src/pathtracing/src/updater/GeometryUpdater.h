#pragma once

#include <cstddef>
#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "updater/EntityMap.h"
#include "util/UUID.h"
#include "world/rendering/RenderData.h"

namespace engine {

// Keeps the renderer's meshes and objects in line with the meshes, objects and scatters of the scene, and touches only
// those that changed. Meshes and scatter data are shared and immutable: another address means another content.
class GeometryUpdater {
 public:
  using Meshes = world::RenderData::Table<world::Mesh>;
  using Objects = world::RenderData::Table<world::Object>;
  using Scatters = world::RenderData::Table<std::shared_ptr<const world::ScatterInstanceData>>;
  using Ids = std::unordered_set<util::UUID>;

  explicit GeometryUpdater(ccl::Scene& scene) : scene_(scene), meshes_(scene), objects_(scene) {}

  // Returns the meshes that were uploaded.
  Ids UpdateMeshes(const Meshes& meshes);
  // Returns the objects that were written.
  Ids UpdateObjects(const Objects& objects);
  void UpdateScatters(const Scatters& scatters);

  std::size_t GetScatterObjectCount() const;
  const EntityMap<util::UUID, ccl::Mesh>& GetMeshes() const { return meshes_; }
  const EntityMap<util::UUID, ccl::Object>& GetObjects() const { return objects_; }

 private:
  struct ScatterEntry {
    std::shared_ptr<const world::ScatterInstanceData> data;
    std::vector<ccl::Mesh*> prototypes;  // one for each source, null where there is none
    std::vector<ccl::Object*> objects;   // in the order of the instances
  };

  bool UpdateObject(util::UUID id, const world::Object* object);
  void UpdateScatter(util::UUID id, const std::shared_ptr<const world::ScatterInstanceData>& data,
                     std::vector<ccl::Object*>& surplus);

  ccl::Scene& scene_;
  EntityMap<util::UUID, ccl::Mesh> meshes_;
  EntityMap<util::UUID, ccl::Object> objects_;
  std::unordered_map<util::UUID, std::shared_ptr<const world::TriangleMesh>> uploaded_meshes_;
  Objects applied_objects_;
  bool meshes_updated_ = false;  // since the objects were
  std::unordered_map<util::UUID, ScatterEntry> scatters_;
};

}  // namespace engine
