/*
 * Shows Embree many placed meshes as one user geometry. Bound gives it a world box for each
 * member, and when rays reach a box, Intersect or Occlude passes them to Enter. That moves them
 * into the instance's space, traces the prototype's scene with the same ray memory and context,
 * and puts them back. Hits and shortened distances thus land in the caller's rays without being
 * converted.
 */
#include "kernel/geometry/instance_array.h"

#include <bit>
#include <cstring>

#include "util/math.h"

namespace ccl {
namespace {

// A point or a direction, and a fourth number that means nothing.
using Lanes = float __attribute__((vector_size(16)));

Lanes Turned(Lanes v) { return Lanes{v[1], v[2], v[0], v[3]}; }
// The difference comes out as z, x, y, and the outer turn puts it in order. The fourth lane
// cancels to 0, so translations in it drop out.
Lanes Cross(Lanes a, Lanes b) { return Turned(a * Turned(b) - Turned(a) * b); }

// The way into the space of an instance. To invert costs hardly more time than to fetch an inverse, and no memory.
class WorldToObject {
 public:
  // The cross products of the rows are the columns of the inverse, times the determinant. For a
  // scale of 2 the first column is 4, 0, 0 and the determinant 8, so a direction of 1, 0, 0
  // becomes 0.5, 0, 0.
  explicit WorldToObject(const Transform& t) : translation_{t.x.w, t.y.w, t.z.w, 0} {
    const auto x = std::bit_cast<Lanes>(t.x), y = std::bit_cast<Lanes>(t.y), z = std::bit_cast<Lanes>(t.z);
    columns_[0] = Cross(y, z), columns_[1] = Cross(z, x), columns_[2] = Cross(x, y);
    const Lanes terms = x * columns_[0];
    scale_ = 1 / (terms[0] + terms[1] + terms[2]);
  }

  // Directions keep their stretch, so distances mean the same in both spaces.
  Lanes Direction(Lanes v) const { return (columns_[0] * v[0] + columns_[1] * v[1] + columns_[2] * v[2]) * scale_; }
  Lanes Point(Lanes p) const { return Direction(p - translation_); }

 private:
  Lanes translation_, columns_[3];
  float scale_;
};

}  // namespace

void InstanceArray::Fill(RTCGeometry geometry) {
  // Each member is one primitive, so primID is a place in members_.
  rtcSetGeometryUserPrimitiveCount(geometry, static_cast<unsigned>(members_.size()));
  rtcSetGeometryUserData(geometry, this);
  rtcSetGeometryBoundsFunction(geometry, Bound, nullptr);
  rtcSetGeometryIntersectFunction(geometry, Intersect);
  rtcSetGeometryOccludedFunction(geometry, Occlude);
}

// Goes from the primitive to its instance and on to the mesh's prototype, which must not be null
// for a member.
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
  const auto reach = [&prototype = prototype](const float4& row) {
    const float3 axis{row.x, row.y, row.z};
    // Half the extent along one world axis, by the turned box or by the stretched sphere. A ball
    // of radius 1 turned by 45 degrees has 1.41 by its box and 1 by its sphere.
    const float exact = std::min(dot(max(axis, -axis), prototype.half_size), len(axis) * prototype.radius);
    // Rounding grows with the numbers that are added, so the margin does too: 0.01 for a
    // translation of 1000. A box that is too tight would lose hits at its edge.
    return exact + 1e-5f * (len(axis) * (prototype.radius + len(prototype.center)) + std::abs(row.w));
  };
  const float3 center = transform_point(place, prototype.center), half{reach(place.x), reach(place.y), reach(place.z)};
  const float3 low = center - half, high = center + half;
  *arguments->bounds_o = {low.x, low.y, low.z, 0, high.x, high.y, high.z, 0};
}

template <unsigned kCount, typename Arguments, typename Trace>
void InstanceArray::Enter(const Arguments& arguments, RTCRayN* rays, Trace trace) {
  const auto [instance, prototype] = Find(arguments);
  const WorldToObject world_to_object(instance.object_to_world);
  const auto set = [rays](unsigned i, Lanes origin, Lanes direction) {
    if constexpr (kCount == 1) {
      // Embree reads whole vectors, and would have to wait for numbers that were written one by one.
      origin[3] = RTCRayN_tnear(rays, kCount, i), direction[3] = RTCRayN_time(rays, kCount, i);
      std::memcpy(&RTCRayN_org_x(rays, kCount, i), &origin, sizeof origin);
      std::memcpy(&RTCRayN_dir_x(rays, kCount, i), &direction, sizeof direction);
    } else {
      RTCRayN_org_x(rays, kCount, i) = origin[0], RTCRayN_dir_x(rays, kCount, i) = direction[0];
      RTCRayN_org_y(rays, kCount, i) = origin[1], RTCRayN_dir_y(rays, kCount, i) = direction[1];
      RTCRayN_org_z(rays, kCount, i) = origin[2], RTCRayN_dir_z(rays, kCount, i) = direction[2];
    }
  };

  alignas(64) int valid[kCount];
  Lanes origins[kCount], directions[kCount];
  for (unsigned i = 0; i < kCount; ++i) {
    // Embree tests masks per geometry, and all members share one, so the visibility of each
    // instance is tested here.
    valid[i] = RTCRayN_mask(rays, kCount, i) & instance.visibility ? arguments.valid[i] : 0;
    origins[i] = Lanes{RTCRayN_org_x(rays, kCount, i), RTCRayN_org_y(rays, kCount, i), RTCRayN_org_z(rays, kCount, i),
                       RTCRayN_tnear(rays, kCount, i)};
    directions[i] = Lanes{RTCRayN_dir_x(rays, kCount, i), RTCRayN_dir_y(rays, kCount, i),
                          RTCRayN_dir_z(rays, kCount, i), RTCRayN_time(rays, kCount, i)};
    set(i, world_to_object.Point(origins[i]), world_to_object.Direction(directions[i]));
  }
  // Embree copies this number from the context into the hits that it finds below.
  arguments.context->instID[0] = arguments.primID;
  // A packet carries its valid mask along; a single ray has none, so an instance hidden from it
  // must be skipped here.
  if (kCount > 1 || valid[0]) trace(prototype.scene, valid);
  arguments.context->instID[0] = RTC_INVALID_GEOMETRY_ID;
  // The saved numbers go back, since transforming a second time would add rounding errors. The far
  // distance stays as the trace left it.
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
  // Embree marks an occluded ray in its far distance, which Enter doesn't restore.
  Enter<1>(*arguments, arguments->ray, [&](RTCScene scene, const int*) {
    rtcOccluded1(scene, arguments->context, reinterpret_cast<RTCRay*>(arguments->ray));
  });
}

}  // namespace ccl
