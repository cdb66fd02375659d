/*
 * Builds Embree hierarchies for a scene's instances and answers rays from them. Build gives each
 * instance a home by comparing it with the previous geometry, keeps or drops the two large groups,
 * then builds those that are absent and lists the result in traced_. The queries walk that list
 * and carry the shortened ray from group to group, so a later group can only better the hit. A
 * kept group may still hold instances that have since moved or gone; homes_ tells which of its
 * hits count, and the queries consult it where has_stale is set.
 */
#include "kernel/geometry/traced_geometry.h"

#include <tbb/combinable.h>
#include <tbb/parallel_for.h>

#include <algorithm>
#include <limits>
#include <map>
namespace ccl {
namespace {

// Meshes with more triangles than this, all their instances counted, are instanced.
constexpr size_t kLargestFlattenedMesh = 200'000;
// Flattening copies vertices, and is done anew in full after large edits, so it is limited.
constexpr size_t kMostFlattenedTriangles = 4'000'000;
// Up to these sizes a hierarchy is built faster than anybody notices, and one is traced faster than two.
constexpr size_t kFewTriangles = 20'000, kFewInstances = 2'000;

// Zero also for a mesh without an array or without vertices, which makes FindUnchanged keep its
// instances out of the groups.
size_t CountTriangles(const MeshData& mesh) {
  return mesh.triangles && mesh.positions && !mesh.positions->empty() ? mesh.triangles->size() / 3 : 0;
}

// One infinity or NaN among the twelve numbers spoils the sum, so a single test at the end does
// for them all.
bool IsFinite(const Transform& t) {
  float sum = 0;
  for (const float4& row : {t.x, t.y, t.z}) {
    sum += std::abs(row.x) + std::abs(row.y) + std::abs(row.z) + std::abs(row.w);
  }
  return std::isfinite(sum);
}

float Determinant(const Transform& t) {
  return dot(transform_column(t, 0), cross(transform_column(t, 1), transform_column(t, 2)));
}
// Tests the reciprocal, so that a determinant too small to be inverted in a float counts as
// singular too, not just zero.
bool IsSingular(const Transform& t) { return !std::isfinite(1 / Determinant(t)); }

RTCRay MakeRay(const Ray& ray, uint32_t visibility) {
  const float3 o = ray.origin, d = ray.direction;
  // Embree ends the process for a ray from too far away, or one that is no number. An empty ray takes its place.
  constexpr float kFarthest = 1e15f;
  // Negated, so that NaN, which fails the comparison, ends up here as well. An origin 1e16 away
  // gives 1e32, above the limit of 1e30. The substitute begins at 1 and ends at 0, so it meets
  // nothing.
  if (!(dot(o, o) + dot(d, d) + ray.near_distance < kFarthest * kFarthest)) [[unlikely]] {
    return {.tnear = 1, .dir_z = 1, .tfar = 0};
  }
  return {o.x, o.y, o.z, ray.near_distance, d.x, d.y, d.z, 0, ray.far_distance, visibility, 0, 0};
}

}  // namespace

// The order of the steps matters: settling needs the homes from FindUnchanged, members are listed
// once homes are final, and the meshes' BVHs must stand before the groups that refer to them.
std::shared_ptr<const TracedGeometry> TracedGeometry::Build(EmbreeDevice& device, const SceneData& scene,
                                                            std::shared_ptr<const TracedGeometry> previous,
                                                            const std::atomic<bool>& cancelled) {
  auto geometry = std::make_shared<TracedGeometry>();
  TracedGeometry& g = *geometry;
  g.instances_ = scene.instances;
  for (const MeshData& mesh : scene.meshes) g.meshes_.emplace_back(mesh.positions, mesh.triangles);
  if (previous && previous->instances_ == g.instances_ && previous->meshes_ == g.meshes_) return previous;

  g.FindUnchanged(scene, previous.get());
  if (previous) {
    // The groups of moved instances are not taken over. Their members are newcomers again in each
    // build, until one of the large groups is rebuilt and takes them in.
    for (const Home home : {kFlattened, kInstanced}) g.groups_[home] = previous->groups_[home];
  }
  g.SettleFlattened(scene);
  g.SettleInstanced();

  std::array<std::vector<uint32_t>, kGroupCount> members;
  for (uint32_t i = 0; i < g.homes_.size(); ++i) {
    Home& home = g.homes_[i];
    // Comes before BuildMeshes, which would otherwise build a BVH for the mesh of an instance that
    // can't be instanced.
    if (home == kMovedInstanced && IsSingular(g.instances_[i].object_to_world)) home = kMovedFlattened;
    // Members of a kept group are not listed, as its BVH has them already, numbered by the group's
    // own list.
    if (home != kNowhere && !g.groups_[home]) members[home].push_back(i);
  }

  const Bvh::Builder builder{device, cancelled};
  g.BuildMeshes(builder, scene, previous.get());
  for (const Home home : {kFlattened, kInstanced, kMovedFlattened, kMovedInstanced}) {
    if (members[home].empty() || builder.MustStop()) continue;
    auto group = std::make_shared<Group>(Group{.home = home, .instances = std::move(members[home])});
    if (group->IsFlattened()) {
      group->bvh = Bvh::Flattened(builder, scene, group->instances);
      for (const uint32_t i : group->instances) group->triangles += CountTriangles(scene.meshes[g.instances_[i].mesh]);
    } else {
      group->bvh = Bvh::Instanced(builder, scene, group->instances, g.mesh_bvhs_);
    }
    g.groups_[home] = std::move(group);
  }
  device.ThrowIfFailed();

  for (const auto& group : g.groups_) {
    if (!group) continue;
    // A kept group lists its instances as of when it was built. If 100 are listed and 97 still
    // have this home, three are stale and hits need checking.
    const auto present = static_cast<size_t>(std::ranges::count(g.homes_, group->home));
    g.traced_.push_back({group.get(), present < group->instances.size()});
  }
  // A cancelled build may lack groups or meshes, so it is not handed out.
  return cancelled ? nullptr : geometry;
}

// Instances are matched with the previous ones by index. One inserted in the middle shifts those
// behind it, and they count as moved unless they equal what stood in their place.
void TracedGeometry::FindUnchanged(const SceneData& scene, const TracedGeometry* previous) {
  homes_.resize(instances_.size());
  const auto find_home = [&](size_t i) {
    const InstanceData& now = instances_[i];
    const bool is_traced =
        now.mesh < meshes_.size() && CountTriangles(scene.meshes[now.mesh]) > 0 && IsFinite(now.object_to_world);
    // Provisional for whatever is traced: the settling steps take kMovedInstanced to mean a
    // newcomer and may still give it another home.
    homes_[i] = is_traced ? kMovedInstanced : kNowhere;
    if (!is_traced || !previous || i >= previous->homes_.size()) return;

    const Home home = previous->homes_[i];
    const InstanceData& before = previous->instances_[i];
    // The home is tested first because the previous mesh index is known to be in range only for an
    // instance that had one. Visibility counts as a change too, not just the place and the arrays.
    if ((home == kFlattened || home == kInstanced) && now.object_to_world == before.object_to_world &&
        now.visibility == before.visibility && meshes_[now.mesh] == previous->meshes_[before.mesh]) {
      homes_[i] = home;
    }
  };

  // The one walk over all instances; whatever follows looks only at those that changed.
  tbb::combinable<std::vector<size_t>> counts([&] { return std::vector<size_t>(meshes_.size()); });
  // Each thread counts into a vector of its own, so the counters need no locking; they are added
  // up afterwards.
  tbb::parallel_for(tbb::blocked_range<size_t>(0, homes_.size(), 4096), [&](const auto& range) {
    std::vector<size_t>& users = counts.local();
    for (size_t i = range.begin(); i != range.end(); ++i) {
      find_home(i);
      if (homes_[i] != kNowhere) ++users[instances_[i].mesh];
    }
  });
  users_.resize(meshes_.size());
  counts.combine_each([&](const auto& users) { std::ranges::transform(users_, users, users_.begin(), std::plus()); });
}

// Decides whether the flattened group stays as it is. If it stays, newcomers keep their
// provisional home; if it is dropped, they join the unchanged ones and Build makes it anew.
void TracedGeometry::SettleFlattened(const SceneData& scene) {
  // What stands, and what would be better off with it.
  size_t unchanged = 0, joining = 0;
  std::vector<uint32_t> newcomers;
  for (uint32_t i = 0; i < homes_.size(); ++i) {
    if (homes_[i] == kFlattened) unchanged += CountTriangles(scene.meshes[instances_[i].mesh]);
  }
  for (uint32_t i = 0; i < homes_.size(); ++i) {
    if (homes_[i] != kMovedInstanced) continue;
    const uint32_t mesh = instances_[i].mesh;
    const size_t triangles = CountTriangles(scene.meshes[mesh]);
    // A mesh of 50,000 triangles may be flattened with four users, which makes just 200,000, but
    // not with five. A mesh that would exceed the total is skipped, and smaller ones after it may
    // still fit.
    if (triangles * users_[mesh] > kLargestFlattenedMesh || unchanged + joining + triangles > kMostFlattenedTriangles) {
      continue;
    }
    joining += triangles;
    newcomers.push_back(i);
  }

  // A quarter more, or half of it gone, is worth the wait.
  std::shared_ptr<const Group>& group = groups_[kFlattened];
  if (group && group->triangles == unchanged && joining == 0) return;
  // If 90,000 of 100,000 triangles still stand and 30,000 want to join, the group is kept: 3 *
  // 30,000 is no more than 90,000, and 2 * 90,000 is at least 100,000. One more joining triangle
  // has it rebuilt.
  if (group && unchanged + joining > kFewTriangles && joining * 3 <= unchanged && unchanged * 2 >= group->triangles) {
    return;
  }
  // The empty slot is what tells Build to collect the members and build the group.
  group.reset();
  for (const uint32_t i : newcomers) homes_[i] = kFlattened;
}

// Must follow SettleFlattened, since it takes in whatever that left as kMovedInstanced, small
// meshes included.
void TracedGeometry::SettleInstanced() {
  const auto unchanged = static_cast<size_t>(std::ranges::count(homes_, kInstanced));
  const auto joining = static_cast<size_t>(std::ranges::count(homes_, kMovedInstanced));

  std::shared_ptr<const Group>& group = groups_[kInstanced];
  if (group && group->instances.size() == unchanged && joining == 0) return;
  // With 3,000 unchanged instances, up to 1,000 newcomers wait outside, provided the group was
  // built with no more than 6,000.
  if (group && unchanged + joining > kFewInstances && joining * 3 <= unchanged &&
      unchanged * 2 >= group->instances.size()) {
    return;
  }
  group.reset();
  for (size_t i = 0; i < homes_.size(); ++i) {
    if (homes_[i] == kMovedInstanced && !IsSingular(instances_[i].object_to_world)) homes_[i] = kInstanced;
  }
}

// Finds earlier BVHs by the mesh's arrays and not by its index, so they survive a reordering of
// the meshes.
void TracedGeometry::BuildMeshes(const Bvh::Builder& builder, const SceneData& scene, const TracedGeometry* previous) {
  std::map<Shape, std::shared_ptr<const Bvh>> known;
  for (size_t i = 0; previous && i < previous->meshes_.size(); ++i) {
    if (previous->mesh_bvhs_[i]) known[previous->meshes_[i]] = previous->mesh_bvhs_[i];
  }
  std::vector<char> is_instanced(meshes_.size());
  for (size_t i = 0; i < homes_.size(); ++i) {
    // Instances of a kept group ask for nothing here, as its BVH is not built again.
    const bool is_new = homes_[i] == kMovedInstanced || (homes_[i] == kInstanced && !groups_[kInstanced]);
    if (is_new) is_instanced[instances_[i].mesh] = true;
  }

  // That of a hidden object is kept for when it is shown again.
  mesh_bvhs_.resize(meshes_.size());
  // Each iteration writes its own element and the map is only read, so no lock is needed.
  tbb::parallel_for(size_t{0}, meshes_.size(), [&](size_t i) {
    if (const auto found = known.find(meshes_[i]); found != known.end()) {
      mesh_bvhs_[i] = found->second;
    } else if (is_instanced[i] && !builder.MustStop()) {
      mesh_bvhs_[i] = Bvh::OfMesh(builder, scene.meshes[i]);
    }
  });
}

// A flattened BVH has one geometry per instance, while an instanced one reports the instance in
// instID. Both number them by their place in the group's list, not in the scene.
uint32_t TracedGeometry::Group::InstanceOf(const RTCHit& hit) const {
  return instances[IsFlattened() ? hit.geomID : hit.instID[0]];
}

// The index may lie past the end when the scene has lost instances since the group was built.
bool TracedGeometry::IsStale(const Group& group, const RTCHit& hit) const {
  const uint32_t instance = group.InstanceOf(hit);
  return instance >= homes_.size() || homes_[instance] != group.home;
}

// The hit must not be stale: the instance's present transform is used, which the group's BVH would
// not match.
Hit TracedGeometry::MakeHit(const Group& group, const RTCHit& hit, float distance) const {
  const uint32_t instance = group.InstanceOf(hit);
  const Transform& object_to_world = instances_[instance].object_to_world;
  float3 normal{hit.Ng_x, hit.Ng_y, hit.Ng_z};
  if (!group.IsFlattened()) {
    normal = PlaceNormal(object_to_world, normal);
  } else if (Determinant(object_to_world) < 0) {
    // Flattened corners are already in the world, where a mirroring transform has reversed their
    // winding, so the normal from Embree points to the back.
    normal = -normal;
  }
  return {instance, hit.primID, hit.u, hit.v, distance, normal};
}

// Leaves out stale instances, and what the caller's filter lets through.
struct TracedGeometry::FilterContext : RTCIntersectContext {
  const TracedGeometry& geometry;
  const Ray& way;
  HitFilter* hit_filter;
  const Traced* traced = nullptr;  // at the moment
  // Keeps the distance as measured, without the delay that `limit` includes.
  Hit nearest;
  float limit = std::numeric_limits<float>::infinity();  // what lies further than this is hidden by the nearest

  FilterContext(const TracedGeometry& asking, const Ray& ray, HitFilter* asked)
      : geometry(asking), way(ray), hit_filter(asked) {
    rtcInitIntersectContext(this);
  }

  // Embree hands back the context it was given, which is the base of this one. Clearing `valid`
  // rejects the hit, and the search goes on.
  static void Run(const RTCFilterFunctionNArguments* arguments) {
    auto& context = *static_cast<FilterContext*>(arguments->context);
    const RTCHit found = rtcGetHitFromHitN(arguments->hit, 1, 0);
    if (!context.Accepts(found, RTCRayN_tfar(arguments->ray, 1, 0))) arguments->valid[0] = 0;
  }

  bool Accepts(const RTCHit& found, float& far_distance) {
    // Comes before MakeHit, which needs an instance that still exists in the group's place.
    if (traced->has_stale && geometry.IsStale(*traced->group, found)) return false;
    if (!hit_filter) return true;
    const Hit hit = geometry.MakeHit(*traced->group, found, far_distance);
    const float distance = hit.distance + (hit.instance == way.inside ? Delay(hit) : 0);
    // The limit is tested first, so that the filter isn't asked about a surface that is already
    // hidden.
    if (distance >= limit || hit_filter->LetsThrough(hit)) return false;
    nearest = hit;
    // The ray is cut at the delayed distance, so another surface in the same plane, met slightly
    // before that, can still replace this one.
    limit = far_distance = distance;
    return true;
  }

  // Moves a surface behind all others in its plane.
  float Delay(const Hit& hit) const {
    // At distance 5, with no coordinate above 5, the error is 1e-5; a cosine of 0.5 doubles the
    // delay to 2e-5. The bound of 0.01 keeps grazing rays to at most a hundred times the error.
    const float cosine = std::abs(dot(hit.normal, way.direction)) / len(hit.normal);
    return PositionError(way.origin + way.direction * hit.distance, hit.distance) / std::max(cosine, 0.01f);
  }
};

bool TracedGeometry::Intersect(const Ray& ray, uint32_t visibility, Hit& hit, HitFilter* filter) const {
  RTCRayHit query;
  query.ray = MakeRay(ray, visibility);
  FilterContext context(*this, ray, filter);
  bool has_hit = false;
  for (const Traced& traced : traced_) {
    // Kept because a group may be traced twice: the first time may have shortened the ray to a
    // stale hit, which would hide what lies behind it.
    const float far_distance = query.ray.tfar;
    const auto trace = [&](bool filtered) {
      context.traced = &traced;
      context.filter = filtered ? FilterContext::Run : nullptr;
      query.ray.tfar = far_distance;
      query.hit.geomID = query.hit.instID[0] = RTC_INVALID_GEOMETRY_ID;
      rtcIntersect1(traced.group->bvh->scene(), &context, &query);
      return query.hit.geomID != RTC_INVALID_GEOMETRY_ID;
    };
    // After a miss the ray keeps its length, so the nearest hit of the earlier groups stands.
    if (!trace(filter != nullptr)) continue;
    // Few rays meet something stale: the others don't pay for the filter.
    if (traced.has_stale && IsStale(*traced.group, query.hit) && !trace(true)) continue;
    // With a filter, the query's own distance may include the delay, so the recorded hit is taken
    // instead.
    hit = filter ? context.nearest : MakeHit(*traced.group, query.hit, query.ray.tfar);
    has_hit = true;
  }
  return has_hit;
}

// Needs between 1 and kPacket rays. They are traced without a filter.
void TracedGeometry::IntersectTogether(const Ray* rays, int count, uint32_t visibility, Hit* hits) const {
  constexpr float kMiss = std::numeric_limits<float>::infinity();
  alignas(64) int valid[kPacket];
  RTCRayHit16 query;
  for (int i = 0; i < kPacket; ++i) {
    valid[i] = i < count ? -1 : 0;
    // Unused lanes repeat the last ray, so that they hold proper numbers although they are
    // switched off.
    const RTCRay ray = MakeRay(rays[std::min(i, count - 1)], visibility);
    query.ray.org_x[i] = ray.org_x, query.ray.org_y[i] = ray.org_y, query.ray.org_z[i] = ray.org_z;
    query.ray.dir_x[i] = ray.dir_x, query.ray.dir_y[i] = ray.dir_y, query.ray.dir_z[i] = ray.dir_z;
    query.ray.tnear[i] = ray.tnear, query.ray.tfar[i] = ray.tfar;
    query.ray.time[i] = 0;
    query.ray.mask[i] = ray.mask;
    query.ray.id[i] = query.ray.flags[i] = 0;
  }
  for (int i = 0; i < count; ++i) hits[i].distance = kMiss;

  RTCIntersectContext context;
  rtcInitIntersectContext(&context);
  context.flags = RTC_INTERSECT_CONTEXT_FLAG_COHERENT;
  for (const Traced& traced : traced_) {
    // Without this, a hit from the group before would be read again as one of this group.
    std::ranges::fill(query.hit.geomID, RTC_INVALID_GEOMETRY_ID);
    rtcIntersect16(valid, traced.group->bvh->scene(), &context, &query);
    for (int i = 0; i < count; ++i) {
      if (query.hit.geomID[i] == RTC_INVALID_GEOMETRY_ID) continue;
      const RTCHit found = rtcGetHitFromHitN(reinterpret_cast<RTCHitN*>(&query.hit), kPacket, i);
      if (traced.has_stale && IsStale(*traced.group, found)) {
        // The ray leaves the packet and is traced alone through all groups. That result is final
        // and replaces any earlier hit; later groups leave the lane invalid.
        valid[i] = 0;
        if (!Intersect(rays[i], visibility, hits[i])) hits[i].distance = kMiss;
      } else {
        hits[i] = MakeHit(*traced.group, found, query.ray.tfar[i]);
      }
    }
  }
}

bool TracedGeometry::IsOccluded(const Ray& ray, uint32_t visibility, HitFilter* filter) const {
  RTCRay query = MakeRay(ray, visibility);
  FilterContext context(*this, ray, filter);
  for (const Traced& traced : traced_) {
    context.traced = &traced;
    // An occlusion query returns no hit that could be checked afterwards, so a group with stale
    // instances needs the filter from the start.
    context.filter = filter || traced.has_stale ? FilterContext::Run : nullptr;
    rtcOccluded1(traced.group->bvh->scene(), &context, &query);
    // Embree marks an occluded ray with a tfar of minus infinity. The empty ray from MakeRay ends
    // at 0 and so passes as unoccluded.
    if (query.tfar < 0) return true;
  }
  return false;
}

}  // namespace ccl
