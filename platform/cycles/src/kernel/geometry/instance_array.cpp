#include "kernel/geometry/instance_array.h"

#include "util/math.h"

namespace ccl {

void InstanceArray::Fill(RTCGeometry geometry) {
  rtcSetGeometryUserPrimitiveCount(geometry, static_cast<unsigned>(members_.size()));
  rtcSetGeometryUserData(geometry, this);
  rtcSetGeometryBoundsFunction(geometry, Bound, nullptr);
  rtcSetGeometryIntersectFunction(geometry, Intersect);
  rtcSetGeometryOccludedFunction(geometry, Occlude);
}

template <typename Arguments>
std::pair<const InstanceData&, const InstanceArray::Prototype&> InstanceArray::Find(const Arguments& arguments) {
  const auto& array = *static_cast<const InstanceArray*>(arguments.geometryUserPtr);
  const InstanceData& instance = array.table_[array.members_[arguments.primID]];
  return {instance, *array.prototypes_[instance.mesh]};
}

void InstanceArray::Bound(const RTCBoundsFunctionArguments* arguments) {
  const auto [instance, prototype] = Find(*arguments);
  const Transform& place = instance.object_to_world;

  // A box grows when it is turned and a sphere doesn't: for round things, such as plants, it is the closer fit.
  const auto reach = [&](const float4& row) {
    const float3 axis{row.x, row.y, row.z};
    const float exact = std::min(dot(max(axis, -axis), prototype.half_size), len(axis) * prototype.radius);
    return exact + 1e-5f * (len(axis) * (prototype.radius + len(prototype.center)) + std::abs(row.w));
  };
  const float3 center = transform_point(place, prototype.center), half{reach(place.x), reach(place.y), reach(place.z)};
  const float3 low = center - half, high = center + half;
  *arguments->bounds_o = {low.x, low.y, low.z, 0, high.x, high.y, high.z, 0};
}

template <unsigned kCount, typename Arguments, typename Trace>
void InstanceArray::Enter(const Arguments& arguments, RTCRayN* rays, Trace trace) {
  const auto [instance, prototype] = Find(arguments);
  // To invert costs hardly more time than to fetch an inverse, and no memory.
  const Transform world_to_object = transform_inverse(instance.object_to_world);
  const auto set = [rays](unsigned i, float3 origin, float3 direction) {
    RTCRayN_org_x(rays, kCount, i) = origin.x, RTCRayN_dir_x(rays, kCount, i) = direction.x;
    RTCRayN_org_y(rays, kCount, i) = origin.y, RTCRayN_dir_y(rays, kCount, i) = direction.y;
    RTCRayN_org_z(rays, kCount, i) = origin.z, RTCRayN_dir_z(rays, kCount, i) = direction.z;
  };

  // Directions keep their stretch, so distances mean the same in both spaces.
  alignas(64) int valid[kCount];
  float3 origins[kCount], directions[kCount];
  for (unsigned i = 0; i < kCount; ++i) {
    valid[i] = RTCRayN_mask(rays, kCount, i) & instance.visibility ? arguments.valid[i] : 0;
    origins[i] = {RTCRayN_org_x(rays, kCount, i), RTCRayN_org_y(rays, kCount, i), RTCRayN_org_z(rays, kCount, i)};
    directions[i] = {RTCRayN_dir_x(rays, kCount, i), RTCRayN_dir_y(rays, kCount, i), RTCRayN_dir_z(rays, kCount, i)};
    set(i, transform_point(world_to_object, origins[i]), transform_direction(world_to_object, directions[i]));
  }
  arguments.context->instID[0] = arguments.primID;
  if (kCount > 1 || valid[0]) trace(prototype.scene, valid);
  arguments.context->instID[0] = RTC_INVALID_GEOMETRY_ID;
  for (unsigned i = 0; i < kCount; ++i) set(i, origins[i], directions[i]);
}

void InstanceArray::Intersect(const RTCIntersectFunctionNArguments* arguments) {
  RTCIntersectContext* context = arguments->context;
  RTCRayHitN* query = arguments->rayhit;
  RTCRayN* rays = RTCRayHitN_RayN(query, arguments->N);

  // Embree cuts packets to the width of the processor's vectors.
  switch (arguments->N) {
    case 1:
      return Enter<1>(*arguments, rays, [&](RTCScene scene, const int*) {
        rtcIntersect1(scene, context, reinterpret_cast<RTCRayHit*>(query));
      });
    case 4:
      return Enter<4>(*arguments, rays, [&](RTCScene scene, const int* valid) {
        rtcIntersect4(valid, scene, context, reinterpret_cast<RTCRayHit4*>(query));
      });
    case 8:
      return Enter<8>(*arguments, rays, [&](RTCScene scene, const int* valid) {
        rtcIntersect8(valid, scene, context, reinterpret_cast<RTCRayHit8*>(query));
      });
    case 16:
      return Enter<16>(*arguments, rays, [&](RTCScene scene, const int* valid) {
        rtcIntersect16(valid, scene, context, reinterpret_cast<RTCRayHit16*>(query));
      });
  }
}

// Shadow rays come one by one.
void InstanceArray::Occlude(const RTCOccludedFunctionNArguments* arguments) {
  Enter<1>(*arguments, arguments->ray, [&](RTCScene scene, const int*) {
    rtcOccluded1(scene, arguments->context, reinterpret_cast<RTCRay*>(arguments->ray));
  });
}

}  // namespace ccl
