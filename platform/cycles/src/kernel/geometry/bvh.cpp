/*
 * Builds Embree hierarchies in three shapes: one mesh in its own space, instances flattened into
 * the world, and a top level over meshes built before. Each factory stores in borrowed_ what
 * Embree will read by pointer and hands Build a function that fills the geometries. Build fills
 * and commits these in parallel, attaches them, then commits the scene. It asks in between whether
 * to stop, and a stopped build still returns an object, though an unfinished one.
 */
#include "kernel/geometry/bvh.h"

#include <tbb/parallel_for.h>

#include <algorithm>
#include <cstring>

#include "util/math.h"

namespace ccl {
namespace {

// Embree calls this during a commit; false makes it give up with RTC_ERROR_CANCELLED, which
// EmbreeDevice doesn't count as a failure.
bool GoesOn(void* builder, double) { return !static_cast<const Bvh::Builder*>(builder)->MustStop(); }

// Elements of 12 bytes. Null when there is no memory for them.
template <typename T>
T* NewBuffer(RTCGeometry geometry, RTCBufferType type, RTCFormat format, size_t count) {
  return static_cast<T*>(rtcSetNewGeometryBuffer(geometry, type, 0, format, 12, count));
}

// Embree reads 16 bytes for every element, beyond the end of the last one: arrays without that room are copied.
template <typename T>
void LendBuffer(RTCGeometry geometry, RTCBufferType type, RTCFormat format, const std::vector<T>& data, size_t count) {
  // Room for one more element is 12 bytes, which covers the 4 that Embree reads too far. The array
  // is then used in place and must stay alive and unchanged.
  if (data.capacity() > data.size()) {
    rtcSetSharedGeometryBuffer(geometry, type, 0, format, data.data(), 0, 12, count);
  } else if (void* copy = NewBuffer<void>(geometry, type, format, count)) {
    std::memcpy(copy, data.data(), 12 * count);
  }
}

// An index that names no vertex would make Embree read outside the positions. Its triangle is
// replaced, not dropped, so that the numbers of those after it still fit the mesh's arrays: with 4
// vertices, 1, 2, 7 turns into 0, 0, 0.
void SetTriangles(RTCGeometry geometry, const MeshData& mesh) {
  const std::vector<int>& triangles = *mesh.triangles;
  const size_t count = triangles.size() / 3, vertex_count = mesh.positions->size();
  const auto is_valid = [&](int vertex) { return vertex >= 0 && static_cast<size_t>(vertex) < vertex_count; };
  if (std::all_of(triangles.begin(), triangles.end(), is_valid)) {
    LendBuffer(geometry, RTC_BUFFER_TYPE_INDEX, RTC_FORMAT_UINT3, triangles, count);
    return;
  }
  // A triangle without an area is never hit.
  int* own = NewBuffer<int>(geometry, RTC_BUFFER_TYPE_INDEX, RTC_FORMAT_UINT3, count);
  for (size_t i = 0; own && i < count; ++i) {
    const int* corners = &triangles[3 * i];
    const bool keep = is_valid(corners[0]) && is_valid(corners[1]) && is_valid(corners[2]);
    for (int c = 0; c < 3; ++c) own[3 * i + c] = keep ? corners[c] : 0;
  }
}

InstanceArray::Prototype MakePrototype(RTCScene scene, const std::vector<float3>& positions) {
  RTCBounds bounds;
  rtcGetSceneBounds(scene, &bounds);
  const float3 low{bounds.lower_x, bounds.lower_y, bounds.lower_z},
      high{bounds.upper_x, bounds.upper_y, bounds.upper_z};
  // An empty scene has bounds that are inside out, from +infinity to -infinity, and their middle
  // would be NaN.
  if (!(low.x <= high.x)) return {.scene = scene};

  const float3 center = (low + high) / 2, half_size = (high - low) / 2;
  float radius2 = 0;
  for (const float3 position : positions) {
    if (const float distance2 = len_squared(position - center); distance2 > radius2) radius2 = distance2;
  }
  // Positions that no triangle uses count for the sphere but not for the box, so the box's half
  // diagonal caps the radius. A ball of radius 1 keeps 1, where its box has 1.73.
  return {scene, center, half_size, std::min(std::sqrt(radius2), len(half_size))};
}

}  // namespace

Bvh::Bvh(const EmbreeDevice& device) : scene_(rtcNewScene(device.get())) {
  if (scene_) rtcSetSceneFlags(scene_, RTC_SCENE_FLAG_ROBUST | RTC_SCENE_FLAG_CONTEXT_FILTER_FUNCTION);
}

Bvh::~Bvh() {
  if (scene_) rtcReleaseScene(scene_);
}

template <typename Fill>
void Bvh::Build(const Builder& builder, RTCGeometryType type, size_t count, Fill fill) {
  std::vector<RTCGeometry> geometries(count);
  tbb::parallel_for(size_t{0}, count, [&](size_t i) {
    if (builder.MustStop() || !(geometries[i] = rtcNewGeometry(builder.device.get(), type))) return;
    fill(geometries[i], i);
    rtcCommitGeometry(geometries[i]);
  });
  for (size_t i = 0; i < count; ++i) {
    // A geometry is null only after a stop, so this test also keeps null from being attached. The
    // explicit ID ties a hit's geomID to i.
    if (!builder.MustStop()) rtcAttachGeometryByID(scene_, geometries[i], static_cast<unsigned>(i));
    if (geometries[i]) rtcReleaseGeometry(geometries[i]);
  }
  if (builder.MustStop()) return;

  // The monitor holds a bare pointer to the caller's builder, so it is removed again after the
  // commit.
  rtcSetSceneProgressMonitorFunction(scene_, GoesOn, const_cast<Builder*>(&builder));
  rtcCommitScene(scene_);
  rtcSetSceneProgressMonitorFunction(scene_, nullptr, nullptr);
}

std::shared_ptr<const Bvh> Bvh::OfMesh(const Builder& builder, const MeshData& mesh) {
  auto bvh = std::make_shared<Bvh>(builder.device);
  bvh->borrowed_ = {mesh.positions, mesh.triangles};
  bvh->Build(builder, RTC_GEOMETRY_TYPE_TRIANGLE, 1, [&](RTCGeometry geometry, size_t) {
    LendBuffer(geometry, RTC_BUFFER_TYPE_VERTEX, RTC_FORMAT_FLOAT3, *mesh.positions, mesh.positions->size());
    SetTriangles(geometry, mesh);
  });
  if (!builder.MustStop()) bvh->prototype_ = MakePrototype(bvh->scene_, *mesh.positions);
  return bvh;
}

std::shared_ptr<const Bvh> Bvh::Flattened(const Builder& builder, const SceneData& scene,
                                          std::span<const uint32_t> instances) {
  auto bvh = std::make_shared<Bvh>(builder.device);
  // The positions are copied into the world, so only the indices can be lent.
  for (const uint32_t i : instances) bvh->borrowed_.push_back(scene.meshes[scene.instances[i].mesh].triangles);
  bvh->Build(builder, RTC_GEOMETRY_TYPE_TRIANGLE, instances.size(), [&](RTCGeometry geometry, size_t i) {
    const InstanceData& instance = scene.instances[instances[i]];
    const MeshData& mesh = scene.meshes[instance.mesh];
    const std::vector<float3>& positions = *mesh.positions;
    auto* placed = NewBuffer<float3>(geometry, RTC_BUFFER_TYPE_VERTEX, RTC_FORMAT_FLOAT3, positions.size());
    if (!placed) return;
    for (size_t v = 0; v < positions.size(); ++v) placed[v] = transform_point(instance.object_to_world, positions[v]);
    SetTriangles(geometry, mesh);
    rtcSetGeometryMask(geometry, instance.visibility);
  });
  return bvh;
}

std::shared_ptr<const Bvh> Bvh::Instanced(const Builder& builder, const SceneData& scene,
                                          std::span<const uint32_t> instances,
                                          std::span<const std::shared_ptr<const Bvh>> meshes) {
  auto bvh = std::make_shared<Bvh>(builder.device);
  bvh->borrowed_.assign(meshes.begin(), meshes.end());
  std::vector<const InstanceArray::Prototype*> prototypes;
  // These point into the mesh hierarchies, which borrowed_ keeps alive. A mesh without one leaves
  // a null, so that places still match mesh numbers.
  for (const auto& mesh : meshes) prototypes.push_back(mesh ? &mesh->prototype_ : nullptr);
  const auto array = std::make_shared<InstanceArray>(scene.instances, instances, std::move(prototypes));
  bvh->borrowed_.push_back(array);
  bvh->Build(builder, RTC_GEOMETRY_TYPE_USER, 1, [&](RTCGeometry geometry, size_t) { array->Fill(geometry); });
  return bvh;
}

}  // namespace ccl
