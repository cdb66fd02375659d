#pragma once

#include <embree3/rtcore.h>

#include <vector>

#include "util/types.h"

namespace ccl {

// Any number of instances as the primitives of one Embree geometry. Embree's own instances are a geometry each, which
// takes ten times the memory and most of the time of a build. Hits tell the number of the instance in `instID`.
class InstanceArray {
 public:
  // A hierarchy in its own space, and what encloses it: a box, and a sphere around the middle of that.
  struct Prototype {
    RTCScene scene = nullptr;
    float3 center, half_size;
    float radius = 0;
  };

  explicit InstanceArray(size_t count) : instances_(count) {}

  // The prototype must outlive the array. Threads may set different instances at once.
  void Set(size_t index, const Prototype& prototype, const Transform& object_to_world, uint32_t visibility);
  // Makes a user geometry show the array, which must outlive it.
  void Fill(RTCGeometry geometry);

 private:
  struct alignas(64) Instance {
    Transform world_to_object;
    const Prototype* prototype;
    uint32_t visibility;
  };

  static void Bound(const RTCBoundsFunctionArguments* arguments);
  static void Intersect(const RTCIntersectFunctionNArguments* arguments);
  static void Occlude(const RTCOccludedFunctionNArguments* arguments);

  // Calls trace(scene, valid) with the rays in the space of the instance.
  template <unsigned kCount, typename Arguments, typename Trace>
  static void Enter(const Arguments& arguments, RTCRayN* rays, Trace trace);

  std::vector<Instance> instances_;
};

}  // namespace ccl
