#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <memory>
#include <vector>

#include "kernel/geometry/bvh.h"
#include "kernel/geometry/place_normal.h"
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

// Decides about the surfaces on the way of a ray. They are asked in no particular order.
class HitFilter {
 public:
  virtual bool LetsThrough(const Hit& hit) = 0;

 protected:
  ~HitFilter() = default;
};

// All triangles of a scene, ready for rays. Small meshes are flattened into one BVH, which is the fastest to trace;
// large ones and those placed many times are instanced in a second. An edit rebuilds neither: what moved or went stays
// in them, stale, and rays pass over it, while what moved or came gets a small BVH of its own.
class TracedGeometry {
 public:
  // Takes over from `previous`, which may be null, what did not change. Null when cancelled; throws when Embree fails.
  static std::shared_ptr<const TracedGeometry> Build(EmbreeDevice& device, const SceneData& scene,
                                                     std::shared_ptr<const TracedGeometry> previous,
                                                     const std::atomic<bool>& cancelled);

  // Finds the nearest triangle of the instances that share a visibility bit with the ray.
  bool Intersect(const Ray& ray, uint32_t visibility, Hit& hit, HitFilter* filter = nullptr) const;

  // The same for rays that go much the same way: together they cost less. A hit at infinity stands for none.
  static constexpr int kPacket = 16;
  void IntersectTogether(const Ray* rays, int count, uint32_t visibility, Hit* hits) const;

  // Whether anything is in the way that the filter doesn't let the ray through.
  bool IsOccluded(const Ray& ray, uint32_t visibility, HitFilter* filter = nullptr) const;

 private:
  struct FilterContext;

  // The BVH in which an instance is to be found. One with a singular transform can only be flattened: a ray has no
  // counterpart in its space.
  enum Home : uint8_t { kFlattened, kInstanced, kMovedFlattened, kMovedInstanced, kNowhere };
  static constexpr size_t kGroupCount = kNowhere;

  struct Group {
    Home home;
    std::vector<uint32_t> instances;  // by the BVH's geometry
    std::shared_ptr<const Bvh> bvh;
    size_t triangles = 0;  // if flattened

    bool IsFlattened() const { return home == kFlattened || home == kMovedFlattened; }
    uint32_t InstanceOf(const RTCHit& hit) const;
  };
  struct Traced {
    const Group* group;
    bool has_stale;
  };

  // A mesh, told from others by where its arrays are.
  using Shape = std::pair<SharedArray<float3>, SharedArray<int>>;

  // The steps of Build. The two in the middle drop a group that has changed too much, and let newcomers into it.
  void FindUnchanged(const SceneData& scene, const TracedGeometry* previous);
  void SettleFlattened(const SceneData& scene);
  void SettleInstanced();
  void BuildMeshes(const Bvh::Builder& builder, const SceneData& scene, const TracedGeometry* previous);

  bool IsStale(const Group& group, const RTCHit& hit) const;
  Hit MakeHit(const Group& group, const RTCHit& hit, float distance) const;

  InstanceTable instances_;
  std::vector<Home> homes_;  // by instance
  std::vector<Shape> meshes_;
  std::vector<size_t> users_;                          // by mesh
  std::vector<std::shared_ptr<const Bvh>> mesh_bvhs_;  // null for meshes that were never instanced

  std::array<std::shared_ptr<const Group>, kGroupCount> groups_;  // by home; null when empty
  std::vector<Traced> traced_;
};

}  // namespace ccl
