#pragma once

#include <embree3/rtcore.h>

#include <span>
#include <utility>
#include <vector>

#include "kernel/instance_table.h"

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

  // Of the instances of the table that are members. These must outlive the array, as must the prototypes, which stand
  // in the order of the meshes.
  InstanceArray(InstanceTable table, std::span<const uint32_t> members, std::vector<const Prototype*> prototypes)
      : table_(std::move(table)), members_(members), prototypes_(std::move(prototypes)) {}

  // Makes a user geometry show the array, which must outlive it.
  void Fill(RTCGeometry geometry);

 private:
  // The instance that Embree asks about.
  template <typename Arguments>
  static std::pair<const InstanceData&, const Prototype&> Find(const Arguments& arguments);

  static void Bound(const RTCBoundsFunctionArguments* arguments);
  static void Intersect(const RTCIntersectFunctionNArguments* arguments);
  static void Occlude(const RTCOccludedFunctionNArguments* arguments);

  // Calls trace(scene, valid) with the rays in the space of the instance.
  template <unsigned kCount, typename Arguments, typename Trace>
  static void Enter(const Arguments& arguments, RTCRayN* rays, Trace trace);

  InstanceTable table_;
  std::span<const uint32_t> members_;
  std::vector<const Prototype*> prototypes_;
};

}  // namespace ccl
