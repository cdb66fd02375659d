#pragma once

#include <atomic>
#include <memory>
#include <span>
#include <vector>

#include "kernel/geometry/embree_device.h"
#include "kernel/geometry/instance_array.h"
#include "kernel/scene_data.h"

namespace ccl {

// A bounding volume hierarchy: an Embree scene, and what it reads.
class Bvh {
 public:
  // A build ends early when it is cancelled or Embree has failed. Its result is of no use then.
  struct Builder {
    EmbreeDevice& device;
    const std::atomic<bool>& cancelled;

    bool MustStop() const { return cancelled || device.HasFailed(); }
  };

  // One mesh in its own space.
  static std::shared_ptr<const Bvh> OfMesh(const Builder& builder, const MeshData& mesh);
  // The triangles of some instances, copied to their places in the world. Geometry i is `instances[i]`.
  static std::shared_ptr<const Bvh> Flattened(const Builder& builder, const SceneData& scene,
                                              std::span<const uint32_t> instances);
  // A two-level hierarchy over those of the meshes, which stand in the order of the scene's. A hit's `instID` is its
  // place in `instances`, which must outlive the hierarchy.
  static std::shared_ptr<const Bvh> Instanced(const Builder& builder, const SceneData& scene,
                                              std::span<const uint32_t> instances,
                                              std::span<const std::shared_ptr<const Bvh>> meshes);

  explicit Bvh(const EmbreeDevice& device);
  ~Bvh();
  Bvh(const Bvh&) = delete;
  Bvh& operator=(const Bvh&) = delete;

  RTCScene scene() const { return scene_; }

 private:
  // Makes `count` geometries of a type, has them filled by `fill(geometry, i)`, and builds the hierarchy.
  template <typename Fill>
  void Build(const Builder& builder, RTCGeometryType type, size_t count, Fill fill);

  const RTCScene scene_;
  std::vector<std::shared_ptr<const void>> borrowed_;
  InstanceArray::Prototype prototype_;  // of one mesh
};

}  // namespace ccl
