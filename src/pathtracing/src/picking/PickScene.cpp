/*
 * Finds the triangle that a ray hits first, using two levels of Embree scenes: one for each mesh,
 * and one above them that holds an instance for each visible object. Update takes in new tables
 * and only discards what they outdate, Prepare builds what is lacking, and Intersect asks the
 * upper scene. Prepare must therefore run between Update and Intersect. Mesh scenes outlast
 * changes to the objects, so moving one rebuilds the upper level alone.
 */
#include "picking/PickScene.h"

#include <oneapi/tbb/parallel_for_each.h>
#include <oneapi/tbb/task_arena.h>
#include <spdlog/spdlog.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <unordered_set>
#include <utility>

#include "cgmath/BoxCorners.h"

namespace engine {

using cgmath::Bounds3f;

namespace {

Bounds3f TransformBounds(const cgmath::Affine3d& transform, const Bounds3f& box) {
  Bounds3f result;
  // A rotation can make any corner the outermost, so all are needed. A unit cube turned by 45
  // degrees about z gets a box about 1.41 wide.
  for (const cgmath::Point3f& corner : GetCorners(box)) Extend(result, TransformPoint(transform, corner));
  return result;
}

}  // namespace

PickScene::PickScene() : embree_(embree::MakeSharedDevice()) { embree_.LogDeviceInfo(); }

void PickScene::Update(const Meshes& meshes, const Objects& objects) {
  if (meshes_ == meshes && objects_ == objects) return;
  scene_.reset();
  instances_.clear();
  objects_ = objects;

  // Meshes that are gone take their memory along.
  if (std::exchange(meshes_, meshes) == meshes || mesh_scenes_.empty()) return;
  // Scenes are kept by the address of their triangles, so a changed table costs nothing for meshes
  // whose triangles stayed the same.
  std::unordered_set<const world::TriangleMesh*> present;
  for (const auto& [id, mesh] : meshes->GetEntries()) present.insert(mesh.mesh.get());
  std::erase_if(mesh_scenes_, [&](const auto& entry) { return !present.contains(entry.first); });
}

void PickScene::Prepare() {
  if (scene_) return;

  std::vector<std::pair<util::UUID, MeshScene*>> unprepared;
  std::vector<std::pair<const world::Object*, const MeshScene*>> shown;
  for (const auto& [id, object] : objects_->GetEntries()) {
    if (!object.visible) continue;
    const world::Mesh* mesh = meshes_->Find(object.mesh_id);
    if (!mesh) {
      spdlog::warn("Object {} references a mesh {} that does not exist.", id, object.mesh_id);
      continue;
    }
    const MeshPointer& triangles = mesh->mesh;
    // Objects with the same triangles share an entry, and only the first finds it new: three
    // objects of two new meshes give two to prepare and three to show. Pointers to entries are
    // kept while more are added, so the map must not move its elements.
    const auto [entry, is_new] = mesh_scenes_.try_emplace(triangles.get(), MeshScene{.mesh = triangles});
    if (is_new) unprepared.emplace_back(object.mesh_id, &entry->second);
    shown.emplace_back(&object, &entry->second);
  }
  // Isolated, lest this thread takes up work of the renderer while it waits.
  tbb::this_task_arena::isolate(
      [&] { tbb::parallel_for_each(unprepared, [this](const auto& mesh) { PrepareMesh(mesh.first, *mesh.second); }); });

  scene_ = embree_.CreateScene();
  for (const auto& [object, mesh] : shown) {
    // A mesh with invalid indices has no scene. Its entry stays, so it isn't checked again while
    // its triangles are in use.
    if (mesh->scene) Place(*object, *mesh);
  }
  rtcCommitScene(scene_.get());
  bounds_ = instances_.empty() ? Bounds3f{{}, {}} : embree::EmbreeHelpers::GetSceneBounds(scene_.get());
}

bool PickScene::IsQuicklyPrepared() const {
  constexpr std::size_t kFewObjects = 2'000, kFewTriangles = 50'000;
  if (scene_) return true;
  if (objects_->GetSize() > kFewObjects) return false;

  // Estimates the work without doing any. Triangles count once per mesh and only if it has no
  // entry yet: 30,000 shared by ten objects pass, two such meshes with 60,000 don't.
  std::unordered_set<const world::TriangleMesh*> unprepared;
  std::size_t triangles = 0;
  for (const auto& [id, object] : objects_->GetEntries()) {
    const world::Mesh* mesh = object.visible ? meshes_->Find(object.mesh_id) : nullptr;
    if (mesh && !mesh_scenes_.contains(mesh->mesh.get()) && unprepared.insert(mesh->mesh.get()).second) {
      triangles += mesh->mesh->index.size();
    }
  }
  return triangles <= kFewTriangles;
}

void PickScene::PrepareMesh(util::UUID id, MeshScene& entry) const {
  // Runs in parallel for different meshes, so it may write to its own entry only. Embree would
  // follow a wrong index out of the vertex array.
  if (!world::HasValidIndices(*entry.mesh)) {
    spdlog::warn("Mesh {} has triangles with vertices that don't exist and can't be picked.", id);
    return;
  }
  entry.scene = embree_.CreateScene();
  // The scene holds a reference of its own, so the geometry's handle may end with this statement.
  rtcAttachGeometry(entry.scene.get(), embree_.CreateTriangleMesh(entry.mesh->vertex, entry.mesh->index).get());
  rtcCommitScene(entry.scene.get());
  entry.bounds = embree::EmbreeHelpers::GetSceneBounds(entry.scene.get());
}

void PickScene::Place(const world::Object& object, const MeshScene& mesh) {
  const embree::SharedGeometry instance = embree_.CreateInstance(mesh.scene.get(), object.object_to_world);
  // The ID is the index that the next line fills in instances_; Intersect relies on the two being
  // equal.
  rtcAttachGeometryByID(scene_.get(), instance.get(), static_cast<unsigned>(instances_.size()));
  instances_.push_back(
      {mesh.mesh, object.material_id, object.object_to_world, TransformBounds(object.object_to_world, mesh.bounds)});
}

std::optional<PickScene::Hit> PickScene::Intersect(const world::CameraRay& ray) const {
  // Embree ends the process for a ray from too far away, or one that is no number.
  constexpr float kFarthest = 1e15f;
  // Negated so that NaN, for which every comparison is false, is turned away as well.
  if (!(Length(ToVector(ray.origin)) + Length(ray.direction) + std::abs(ray.near) < kFarthest)) return std::nullopt;

  RTCRayHit query{};
  query.ray = {.org_x = ray.origin.x,
               .org_y = ray.origin.y,
               .org_z = ray.origin.z,
               .tnear = std::max(ray.near, 0.0f),
               .dir_x = ray.direction.x,
               .dir_y = ray.direction.y,
               .dir_z = ray.direction.z,
               .tfar = std::numeric_limits<float>::infinity(),
               .mask = ~0u};
  // Embree leaves these untouched on a miss, which is how a miss is told from a hit below.
  query.hit.geomID = query.hit.instID[0] = RTC_INVALID_GEOMETRY_ID;
  RTCIntersectContext context;
  rtcInitIntersectContext(&context);
  rtcIntersect1(scene_.get(), &context, &query);

  const RTCHit& hit = query.hit;
  if (hit.geomID == RTC_INVALID_GEOMETRY_ID) return std::nullopt;
  // Embree shortens tfar to the hit, measured in lengths of the direction: 10 units away with a
  // direction of length 2 gives 5. The normal is in the mesh's space and not normalized.
  return Hit{instances_[hit.instID[0]], hit.primID, hit.u, hit.v, query.ray.tfar, {hit.Ng_x, hit.Ng_y, hit.Ng_z}};
}

}  // namespace engine
