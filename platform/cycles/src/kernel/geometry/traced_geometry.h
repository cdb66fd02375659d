#pragma once

#include <embree3/rtcore.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <memory>
#include <vector>

#include "kernel/scene_data.h"
#include "util/math.h"

namespace ccl {

struct Ray {
  float3 origin;
  float3 direction;  // unit
  float near_distance = 0;
  float far_distance = 1e30f;

  // The instance through whose surface the ray came last. Where it touches another one, only the other is met: under a
  // glass box that stands on a floor there is just the floor.
  static constexpr uint32_t kOutside = ~0u;
  uint32_t inside = kOutside;
};

struct Hit {
  uint32_t instance = 0;
  uint32_t triangle = 0;
  float u = 0, v = 0;  // weights of the second and third corner
  float distance = 0;
  float3 normal;  // of the triangle's front in the world, not normalised
};

// How far a point that was met at a distance may be off its surface: numbers are not finer than this.
inline float PositionError(float3 p, float distance) {
  return 2e-6f * std::max({std::abs(p.x), std::abs(p.y), std::abs(p.z), distance, 0.05f});
}

// How a transform turns the normals of what it places, up to their length. Mirroring keeps the outside outside.
inline float3 PlaceNormal(const Transform& t, float3 normal) {
  const float3 x = transform_column(t, 0), y = transform_column(t, 1), z = transform_column(t, 2), yz = cross(y, z);
  const float3 placed = yz * normal.x + cross(z, x) * normal.y + cross(x, y) * normal.z;
  return dot(x, yz) < 0 ? -placed : placed;
}

// Decides about the surfaces on the way of a ray. They are asked in no particular order.
class HitFilter {
 public:
  virtual bool LetsThrough(const Hit& hit) = 0;

 protected:
  ~HitFilter() = default;
};

// All triangles of a scene, ready for rays. Objects that stand still share one search tree, which is the fastest to
// trace. Those that moved since the last snapshot, large meshes and those placed many times have trees of their own
// that are placed as instances.
class TracedGeometry {
 public:
  // Takes over from `previous`, which may be null, what did not change. Null when cancelled.
  static std::shared_ptr<const TracedGeometry> Build(RTCDevice device, const SceneData& scene,
                                                     std::shared_ptr<const TracedGeometry> previous,
                                                     const std::atomic<bool>& cancelled);

  // Finds the nearest triangle of the instances that share a visibility bit with the ray.
  bool Intersect(const Ray& ray, uint32_t visibility, Hit& hit, HitFilter* filter = nullptr) const;

  // The same for rays that go much the same way: together they cost less. A hit at infinity stands for none.
  static constexpr int kPacket = 16;
  void IntersectTogether(const Ray* rays, int count, uint32_t visibility, Hit* hits) const;

  // Whether anything is in the way that the filter doesn't let the ray through.
  bool IsOccluded(const Ray& ray, uint32_t visibility, HitFilter* filter = nullptr) const;

  struct Tree;

 private:
  struct FilterContext;

  // A mesh at its place in the world, told apart by where its arrays are.
  struct Placement {
    SharedArray<float3> positions;
    SharedArray<int> triangles;
    Transform object_to_world;
    uint32_t visibility;
    uint32_t instance;  // of the scene; not part of the comparison
    bool is_mirrored;

    bool operator<(const Placement& other) const;
  };

  // Splits placed_ into what stands as it did and what moved. True when placed_tree_ of the previous snapshot fits.
  bool SettlePlaced(const TracedGeometry* previous);
  std::shared_ptr<const Tree> PlaceInstances(RTCDevice device, size_t begin, size_t end,
                                             const std::atomic<bool>& cancelled) const;

  Hit MakeHit(uint32_t geometry, uint32_t placed, uint32_t triangle, float u, float v, float distance,
              float3 normal) const;

  SharedArray<InstanceData> instances_;
  std::vector<std::pair<SharedArray<float3>, SharedArray<int>>> meshes_;
  std::vector<std::shared_ptr<const Tree>> mesh_trees_;  // null for meshes without instances of their own

  std::vector<Placement> still_;  // one a geometry of still_tree_
  std::shared_ptr<const Tree> still_tree_;

  // Instances of the scene that have a geometry of their own: first those of placed_tree_, then those that moved
  // lately. While one of a million objects is dragged about, only the small tree changes.
  std::vector<uint32_t> placed_;
  size_t settled_count_ = 0;
  std::shared_ptr<const Tree> placed_tree_, moving_tree_;
};

}  // namespace ccl
