#include "kernel/geometry/traced_geometry.h"

#include <tbb/parallel_for.h>

#include <algorithm>
#include <cstring>
#include <limits>
#include <map>
#include <tuple>

namespace ccl {
namespace {

// Meshes with more triangles than this, all their instances counted, get a tree of their own.
constexpr size_t kLargestStillMesh = 200'000;
// The still tree is built anew in full when one of its objects moves, so its size is limited.
constexpr size_t kLargestStillTree = 4'000'000;

size_t CountTriangles(const SharedArray<int>& triangles) { return triangles ? triangles->size() / 3 : 0; }

bool IsFinite(const Transform& t) {
  float sum = 0;
  for (const float4& row : {t.x, t.y, t.z})
    sum += std::abs(row.x) + std::abs(row.y) + std::abs(row.z) + std::abs(row.w);
  return std::isfinite(sum);
}

float Volume(const Transform& t) {
  return dot(transform_column(t, 0), cross(transform_column(t, 1), transform_column(t, 2)));
}
bool IsFlat(const Transform& t) { return !std::isfinite(1 / Volume(t)); }
bool IsMirrored(const Transform& t) { return Volume(t) < 0; }

bool StopWhenCancelled(void* cancelled, double) { return !*static_cast<const std::atomic<bool>*>(cancelled); }

// Embree reads 16 bytes for every element, beyond the end of the last one: arrays without that room are copied.
template <typename T>
void LendBuffer(RTCGeometry geometry, RTCBufferType type, RTCFormat format, const std::vector<T>& data, size_t count) {
  if (data.capacity() > data.size()) {
    rtcSetSharedGeometryBuffer(geometry, type, 0, format, data.data(), 0, 12, count);
  } else {
    std::memcpy(rtcSetNewGeometryBuffer(geometry, type, 0, format, 12, count), data.data(), 12 * count);
  }
}

void SetTriangles(RTCGeometry geometry, const std::vector<int>& triangles, size_t vertex_count) {
  const size_t count = triangles.size() / 3;
  const auto is_valid = [&](int vertex) { return vertex >= 0 && static_cast<size_t>(vertex) < vertex_count; };
  if (std::all_of(triangles.begin(), triangles.end(), is_valid)) {
    LendBuffer(geometry, RTC_BUFFER_TYPE_INDEX, RTC_FORMAT_UINT3, triangles, count);
    return;
  }
  // A triangle without an area is never hit.
  auto* own =
      static_cast<int*>(rtcSetNewGeometryBuffer(geometry, RTC_BUFFER_TYPE_INDEX, 0, RTC_FORMAT_UINT3, 12, count));
  for (size_t i = 0; i < count; ++i) {
    const int* corners = &triangles[3 * i];
    const bool keep = is_valid(corners[0]) && is_valid(corners[1]) && is_valid(corners[2]);
    for (int c = 0; c < 3; ++c) own[3 * i + c] = keep ? corners[c] : 0;
  }
}

// From the number of an instance in its tree to that in placed_, where those of the tree begin at `first`.
uint32_t ToPlaced(uint32_t instance, size_t first) {
  return instance == RTC_INVALID_GEOMETRY_ID ? instance : instance + static_cast<uint32_t>(first);
}

RTCRay MakeRay(const Ray& ray, uint32_t visibility) {
  const float3 o = ray.origin, d = ray.direction;
  return {o.x, o.y, o.z, ray.near_distance, d.x, d.y, d.z, 0, ray.far_distance, visibility, 0, 0};
}

}  // namespace

// An Embree scene and the arrays that it reads.
struct TracedGeometry::Tree {
  RTCScene scene;
  SharedArray<float3> positions;
  SharedArray<int> triangles;
  std::vector<std::shared_ptr<const Tree>> instanced;

  explicit Tree(RTCDevice device) : scene(rtcNewScene(device)) {
    rtcSetSceneFlags(scene, RTC_SCENE_FLAG_ROBUST | RTC_SCENE_FLAG_CONTEXT_FILTER_FUNCTION);
  }
  Tree(const Tree&) = delete;
  Tree& operator=(const Tree&) = delete;
  ~Tree() { rtcReleaseScene(scene); }

  void Attach(RTCGeometry geometry, uint32_t id) {
    rtcAttachGeometryByID(scene, geometry, id);
    rtcReleaseGeometry(geometry);
  }

  bool Commit(const std::atomic<bool>& cancelled) {
    rtcSetSceneProgressMonitorFunction(scene, StopWhenCancelled, const_cast<std::atomic<bool>*>(&cancelled));
    rtcCommitScene(scene);
    rtcSetSceneProgressMonitorFunction(scene, nullptr, nullptr);
    return !cancelled;
  }
};

bool TracedGeometry::Placement::operator<(const Placement& other) const {
  const auto key = [](const Placement& p) { return std::tuple(p.positions.get(), p.triangles.get(), p.visibility); };
  if (key(*this) != key(other)) return key(*this) < key(other);
  return std::memcmp(&object_to_world, &other.object_to_world, sizeof(Transform)) < 0;
}

std::shared_ptr<const TracedGeometry> TracedGeometry::Build(RTCDevice device, const SceneData& scene,
                                                            std::shared_ptr<const TracedGeometry> previous,
                                                            const std::atomic<bool>& cancelled) {
  auto geometry = std::make_shared<TracedGeometry>();
  TracedGeometry& g = *geometry;
  g.instances_ = scene.instances;
  for (const MeshData& mesh : scene.meshes) g.meshes_.emplace_back(mesh.positions, mesh.triangles);
  if (previous && previous->instances_ == g.instances_ && previous->meshes_ == g.meshes_) return previous;

  const size_t instance_count = scene.instances ? scene.instances->size() : 0;
  std::vector<size_t> users(scene.meshes.size(), 0);
  for (size_t i = 0; i < instance_count; ++i) {
    if (const uint32_t mesh = (*scene.instances)[i].mesh; mesh < users.size()) ++users[mesh];
  }

  // Tell what may stand still from what needs a tree of its own.
  size_t still_triangles = 0;
  std::vector<Placement> still;
  for (size_t i = 0; i < instance_count; ++i) {
    const InstanceData& instance = (*scene.instances)[i];
    if (instance.mesh >= scene.meshes.size() || !IsFinite(instance.object_to_world)) continue;
    const MeshData& mesh = scene.meshes[instance.mesh];
    const size_t triangles = CountTriangles(mesh.triangles);
    if (triangles == 0 || !mesh.positions || mesh.positions->empty()) continue;

    // Flattened objects can't be instances: a ray has no counterpart in their space.
    const bool is_small = triangles * users[instance.mesh] <= kLargestStillMesh;
    if ((is_small || IsFlat(instance.object_to_world)) && still_triangles + triangles <= kLargestStillTree) {
      still_triangles += triangles;
      still.push_back({mesh.positions, mesh.triangles, instance.object_to_world, instance.visibility,
                       static_cast<uint32_t>(i), IsMirrored(instance.object_to_world)});
    } else if (!IsFlat(instance.object_to_world)) {
      g.placed_.push_back(static_cast<uint32_t>(i));
    }
  }
  std::sort(still.begin(), still.end());

  // After a small edit only what has not moved stays in the still tree.
  if (previous && previous->still_tree_) {
    std::vector<Placement> kept, moved;
    std::set_intersection(still.begin(), still.end(), previous->still_.begin(), previous->still_.end(),
                          std::back_inserter(kept));
    std::set_difference(still.begin(), still.end(), previous->still_.begin(), previous->still_.end(),
                        std::back_inserter(moved));
    size_t moved_triangles = 0;
    for (const Placement& placement : moved) moved_triangles += CountTriangles(placement.triangles);
    const bool can_place = std::none_of(moved.begin(), moved.end(),
                                        [](const Placement& placement) { return IsFlat(placement.object_to_world); });
    if (can_place && moved_triangles * 4 <= still_triangles) {
      still = std::move(kept);
      for (const Placement& placement : moved) g.placed_.push_back(placement.instance);
      if (still.size() == previous->still_.size()) g.still_tree_ = previous->still_tree_;
    }
  }
  g.still_ = std::move(still);

  if (!g.still_tree_ && !g.still_.empty()) {
    auto tree = std::make_shared<Tree>(device);
    std::vector<RTCGeometry> parts(g.still_.size());
    tbb::parallel_for(size_t{0}, parts.size(), [&](size_t i) {
      const Placement& placement = g.still_[i];
      const std::vector<float3>& positions = *placement.positions;
      parts[i] = rtcNewGeometry(device, RTC_GEOMETRY_TYPE_TRIANGLE);
      auto* placed = static_cast<float3*>(rtcSetNewGeometryBuffer(parts[i], RTC_BUFFER_TYPE_VERTEX, 0,
                                                                  RTC_FORMAT_FLOAT3, sizeof(float3), positions.size()));
      for (size_t v = 0; v < positions.size(); ++v)
        placed[v] = transform_point(placement.object_to_world, positions[v]);
      SetTriangles(parts[i], *placement.triangles, positions.size());
      rtcSetGeometryMask(parts[i], placement.visibility);
      rtcCommitGeometry(parts[i]);
    });
    for (size_t i = 0; i < parts.size(); ++i) tree->Attach(parts[i], static_cast<uint32_t>(i));
    if (!tree->Commit(cancelled)) return nullptr;
    g.still_tree_ = std::move(tree);
  }

  // Trees of single meshes, from the previous snapshot where it had them.
  g.mesh_trees_.resize(scene.meshes.size());
  std::map<std::pair<const void*, const void*>, std::shared_ptr<const Tree>> known;
  if (previous) {
    for (const auto& tree : previous->mesh_trees_) {
      if (tree) known[{tree->positions.get(), tree->triangles.get()}] = tree;
    }
  }
  std::vector<std::pair<const MeshData*, std::shared_ptr<Tree>>> unknown;
  for (const uint32_t instance : g.placed_) {
    const uint32_t index = (*scene.instances)[instance].mesh;
    if (g.mesh_trees_[index]) continue;
    const MeshData& mesh = scene.meshes[index];
    auto& tree = known[{mesh.positions.get(), mesh.triangles.get()}];
    if (!tree) tree = unknown.emplace_back(&mesh, std::make_shared<Tree>(device)).second;
    g.mesh_trees_[index] = tree;
  }
  tbb::parallel_for(size_t{0}, unknown.size(), [&](size_t i) {
    const MeshData& mesh = *unknown[i].first;
    Tree& tree = *unknown[i].second;
    tree.positions = mesh.positions;
    tree.triangles = mesh.triangles;
    const RTCGeometry part = rtcNewGeometry(device, RTC_GEOMETRY_TYPE_TRIANGLE);
    LendBuffer(part, RTC_BUFFER_TYPE_VERTEX, RTC_FORMAT_FLOAT3, *mesh.positions, mesh.positions->size());
    SetTriangles(part, *mesh.triangles, mesh.positions->size());
    rtcCommitGeometry(part);
    tree.Attach(part, 0);
    tree.Commit(cancelled);
  });
  if (cancelled) return nullptr;

  if (g.SettlePlaced(previous.get())) {
    g.placed_tree_ = previous->placed_tree_;
  } else {
    g.placed_tree_ = g.PlaceInstances(device, 0, g.settled_count_, cancelled);
  }
  g.moving_tree_ = g.PlaceInstances(device, g.settled_count_, g.placed_.size(), cancelled);
  return cancelled ? nullptr : geometry;
}

bool TracedGeometry::SettlePlaced(const TracedGeometry* previous) {
  settled_count_ = placed_.size();
  if (!previous || !previous->placed_tree_) return false;

  std::vector<bool> was_settled(previous->instances_->size());
  for (size_t i = 0; i < previous->settled_count_; ++i) was_settled[previous->placed_[i]] = true;
  const auto stands = [&](uint32_t index) {
    if (index >= was_settled.size() || !was_settled[index]) return false;
    const InstanceData &now = (*instances_)[index], &before = (*previous->instances_)[index];
    return now.object_to_world == before.object_to_world && now.visibility == before.visibility &&
           meshes_[now.mesh] == previous->meshes_[before.mesh];
  };
  const auto moved = std::stable_partition(placed_.begin(), placed_.end(), stands);
  const auto moved_count = static_cast<size_t>(placed_.end() - moved);
  if (moved_count * 4 > placed_.size()) return false;
  settled_count_ -= moved_count;
  return settled_count_ == previous->settled_count_;
}

std::shared_ptr<const TracedGeometry::Tree> TracedGeometry::PlaceInstances(RTCDevice device, size_t begin, size_t end,
                                                                           const std::atomic<bool>& cancelled) const {
  if (begin == end || cancelled) return nullptr;
  auto tree = std::make_shared<Tree>(device);
  tree->instanced = mesh_trees_;
  std::vector<RTCGeometry> parts(end - begin);
  tbb::parallel_for(begin, end, [&](size_t i) {
    const InstanceData& instance = (*instances_)[placed_[i]];
    const RTCGeometry part = parts[i - begin] = rtcNewGeometry(device, RTC_GEOMETRY_TYPE_INSTANCE);
    rtcSetGeometryInstancedScene(part, mesh_trees_[instance.mesh]->scene);
    rtcSetGeometryTransform(part, 0, RTC_FORMAT_FLOAT3X4_ROW_MAJOR, &instance.object_to_world);
    rtcSetGeometryMask(part, instance.visibility);
    rtcCommitGeometry(part);
  });
  // Embree's tables are as long as the largest id.
  for (size_t i = 0; i < parts.size(); ++i) tree->Attach(parts[i], static_cast<uint32_t>(i));
  tree->Commit(cancelled);
  return tree;
}

Hit TracedGeometry::MakeHit(uint32_t geometry, uint32_t placed, uint32_t triangle, float u, float v, float distance,
                            float3 normal) const {
  if (placed == RTC_INVALID_GEOMETRY_ID) {
    const Placement& still = still_[geometry];
    return {still.instance, triangle, u, v, distance, still.is_mirrored ? -normal : normal};
  }
  const uint32_t instance = placed_[placed];
  return {instance, triangle, u, v, distance, PlaceNormal((*instances_)[instance].object_to_world, normal)};
}

struct TracedGeometry::FilterContext : RTCIntersectContext {
  const TracedGeometry* geometry;
  const Ray& way;
  HitFilter* hit_filter;
  size_t first_placed = 0;  // of the tree that is being traced
  Hit nearest;
  float limit = std::numeric_limits<float>::infinity();  // what lies further than this is hidden by the nearest

  FilterContext(const TracedGeometry* asking, const Ray& ray, HitFilter* asked)
      : geometry(asking), way(ray), hit_filter(asked) {
    rtcInitIntersectContext(this);
    if (hit_filter) filter = Run;
  }

  static void Run(const RTCFilterFunctionNArguments* arguments) {
    auto& context = *static_cast<FilterContext*>(arguments->context);
    const RTCHit found = rtcGetHitFromHitN(arguments->hit, 1, 0);
    float& far_distance = RTCRayN_tfar(arguments->ray, 1, 0);
    const Hit hit =
        context.geometry->MakeHit(found.geomID, ToPlaced(found.instID[0], context.first_placed), found.primID, found.u,
                                  found.v, far_distance, {found.Ng_x, found.Ng_y, found.Ng_z});
    const float distance = hit.distance + (hit.instance == context.way.inside ? context.Delay(hit) : 0);
    if (distance >= context.limit || context.hit_filter->LetsThrough(hit)) {
      arguments->valid[0] = 0;
    } else {
      context.nearest = hit;
      context.limit = far_distance = distance;
    }
  }

  // Moves a surface behind all others in its plane.
  float Delay(const Hit& hit) const {
    const float cosine = std::abs(dot(hit.normal, way.direction)) / len(hit.normal);
    return PositionError(way.origin + way.direction * hit.distance, hit.distance) / std::max(cosine, 0.01f);
  }
};

bool TracedGeometry::Intersect(const Ray& ray, uint32_t visibility, Hit& hit, HitFilter* filter) const {
  RTCRayHit query;
  query.ray = MakeRay(ray, visibility);
  query.hit.geomID = query.hit.instID[0] = RTC_INVALID_GEOMETRY_ID;
  FilterContext context(this, ray, filter);
  // What moves comes first: the numbers that the other trees find need no change.
  if (moving_tree_) {
    context.first_placed = settled_count_;
    rtcIntersect1(moving_tree_->scene, &context, &query);
    query.hit.instID[0] = ToPlaced(query.hit.instID[0], settled_count_);
    context.first_placed = 0;
  }
  if (still_tree_) rtcIntersect1(still_tree_->scene, &context, &query);
  if (placed_tree_) rtcIntersect1(placed_tree_->scene, &context, &query);
  const RTCHit& found = query.hit;
  if (found.geomID == RTC_INVALID_GEOMETRY_ID) return false;
  hit = filter ? context.nearest
               : MakeHit(found.geomID, found.instID[0], found.primID, found.u, found.v, query.ray.tfar,
                         {found.Ng_x, found.Ng_y, found.Ng_z});
  return true;
}

void TracedGeometry::IntersectTogether(const Ray* rays, int count, uint32_t visibility, Hit* hits) const {
  alignas(64) int valid[kPacket];
  RTCRayHit16 query;
  for (int i = 0; i < kPacket; ++i) {
    valid[i] = i < count ? -1 : 0;
    const RTCRay ray = MakeRay(rays[std::min(i, count - 1)], visibility);
    query.ray.org_x[i] = ray.org_x, query.ray.org_y[i] = ray.org_y, query.ray.org_z[i] = ray.org_z;
    query.ray.dir_x[i] = ray.dir_x, query.ray.dir_y[i] = ray.dir_y, query.ray.dir_z[i] = ray.dir_z;
    query.ray.tnear[i] = ray.tnear, query.ray.tfar[i] = ray.tfar;
    query.ray.time[i] = 0;
    query.ray.mask[i] = ray.mask;
    query.ray.id[i] = query.ray.flags[i] = 0;
    query.hit.geomID[i] = query.hit.instID[0][i] = RTC_INVALID_GEOMETRY_ID;
  }
  RTCIntersectContext context;
  rtcInitIntersectContext(&context);
  context.flags = RTC_INTERSECT_CONTEXT_FLAG_COHERENT;
  if (moving_tree_) {
    rtcIntersect16(valid, moving_tree_->scene, &context, &query);
    for (uint32_t& instance : query.hit.instID[0]) instance = ToPlaced(instance, settled_count_);
  }
  if (still_tree_) rtcIntersect16(valid, still_tree_->scene, &context, &query);
  if (placed_tree_) rtcIntersect16(valid, placed_tree_->scene, &context, &query);

  const RTCHit16& found = query.hit;
  for (int i = 0; i < count; ++i) {
    hits[i].distance = std::numeric_limits<float>::infinity();
    if (found.geomID[i] == RTC_INVALID_GEOMETRY_ID) continue;
    hits[i] = MakeHit(found.geomID[i], found.instID[0][i], found.primID[i], found.u[i], found.v[i], query.ray.tfar[i],
                      {found.Ng_x[i], found.Ng_y[i], found.Ng_z[i]});
  }
}

bool TracedGeometry::IsOccluded(const Ray& ray, uint32_t visibility, HitFilter* filter) const {
  RTCRay query = MakeRay(ray, visibility);
  FilterContext context(this, ray, filter);
  if (still_tree_) rtcOccluded1(still_tree_->scene, &context, &query);
  if (placed_tree_ && query.tfar >= 0) rtcOccluded1(placed_tree_->scene, &context, &query);
  context.first_placed = settled_count_;
  if (moving_tree_ && query.tfar >= 0) rtcOccluded1(moving_tree_->scene, &context, &query);
  return query.tfar < 0;
}

}  // namespace ccl
