#pragma once

#include <memory>
#include <vector>

#include "kernel/light_tree.h"
#include "kernel/surface.h"

namespace ccl {

// The triangles that give light, of all instances of meshes.
class ShiningMeshes {
 public:
  ShiningMeshes() = default;

  // Appends one emitter for each instance that shines.
  ShiningMeshes(const SceneData& scene, const Surfaces& surfaces, std::vector<Emitter>& emitters);

  // A point on the shining instance with this number, and its density per solid angle. False when nothing of it reaches
  // the receiver.
  bool Sample(uint32_t number, const Receiver& receiver, float pick, float2 u, Hit& hit, float3& direction,
              float& density) const;

  // The number of an instance, or kNone.
  static constexpr uint32_t kNone = ~0u;
  uint32_t Find(uint32_t instance) const;
  // With which density Sample finds the point where a ray from the receiver met the triangle.
  float Density(uint32_t number, const Receiver& receiver, const Hit& hit, float3 direction) const;

 private:
  // Of one mesh, in its own space.
  struct Part {
    std::vector<uint32_t> triangles;  // by emitter, ascending
    LightTree tree;
  };
  struct Instance {
    uint32_t index;  // in the scene, ascending
    const Part* part;
    Transform object_to_world, world_to_object;
    std::vector<Surfaces::Triangle> placed;  // by emitter; empty when there are too many

    Receiver ToObject(const Receiver& receiver) const;
  };

  Surfaces::Triangle Place(const Instance& instance, uint32_t emitter) const;
  static std::unique_ptr<Part> MakePart(const SceneData& scene, const Surfaces& surfaces, uint32_t instance);

  const Surfaces* surfaces_ = nullptr;
  std::vector<std::unique_ptr<const Part>> parts_;
  std::vector<Instance> instances_;
};

}  // namespace ccl
