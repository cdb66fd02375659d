#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "kernel/scene_data.h"
#include "scene/scene.h"
#include "session/buffers.h"
#include "svm/compiler.h"

namespace ccl {

// Turns a scene's nodes into the data that the path tracer reads. It remembers the last snapshot and makes anew only
// what belongs to modified nodes; everything else is shared with the snapshot before.
class ScenePacker {
 public:
  // Call it with the scene's mutex held and its images loaded. Afterwards no node is marked as modified.
  std::shared_ptr<const SceneData> Pack(Scene& scene, const BufferParams& buffer, int samples);

 private:
  void PackShaders(Scene& scene);
  void PackMeshes(Scene& scene);
  void PackObjects(Scene& scene);
  InstanceData PackObject(const Object& object) const;
  void PackLights(const Scene& scene);

  ShaderResources resources_;
  ustring aov_name_;

  std::vector<std::shared_ptr<const ShaderProgram>> programs_;
  std::vector<MeshData> meshes_;
  std::vector<const Geometry*> mesh_nodes_;  // parallel to the meshes
  std::unordered_map<const Geometry*, std::uint32_t> mesh_indices_;
  bool meshes_moved_ = true;  // to other indices
  InstanceTable instances_;
  std::size_t object_count_ = 0;
  std::vector<const Object*> light_objects_;
  std::vector<LightData> lights_;
};

}  // namespace ccl
