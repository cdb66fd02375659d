/*
 * Turns the object ids in a scatter's sources into world-space triangles, and tells when such a
 * result has gone stale. The three public functions share FindObject, so they agree on what counts
 * as existing: GatherTriangles skips what CountMissingObjects counts, and IsSurfaceDirty looks
 * only at what is there.
 */
#include "SurfaceTriangles.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <optional>

#include "cgmath/Affine3d.h"
#include "world/scene/Mesh.h"
#include "world/scene/Object.h"

namespace scatter {

namespace {

struct SurfaceObject {
  world::ConstEntity object;
  world::ConstEntity mesh;
};

// Both entities must exist, but the mesh entity may still lack its Mesh component. GatherTriangles
// checks for that itself.
std::optional<SurfaceObject> FindObject(const world::World& world, util::UUID id) {
  const auto object = world.GetByUUID(id);
  if (!object || !object->Has<world::Object>()) return std::nullopt;
  const auto mesh = world.GetByUUID(object->Get<world::Object>().mesh_id);
  if (!mesh) return std::nullopt;
  return SurfaceObject{*object, *mesh};
}

void AppendTriangles(const world::Object& object, const world::TriangleMesh& mesh,
                     const std::vector<util::UUID>& materials, std::vector<SurfaceTriangle>& triangles) {
  constexpr util::UUID kNone(0);
  // What mirrors an object turns its faces over; exchanging two vertices turns them back.
  const bool mirrored = cgmath::Determinant(object.object_to_world.m) < 0;

  for (std::size_t k = 0; k < mesh.index.size(); ++k) {
    // A face's own material comes first, then the object's. The list per triangle may be shorter
    // than the index, or empty; faces past its end use the object's material.
    util::UUID material = k < mesh.triangle_material.size() ? mesh.triangle_material[k] : kNone;
    if (material == kNone) material = object.material_id.value_or(kNone);
    // An empty list lets all faces through. Otherwise a face with no material at all passes only
    // if the list holds the zero id.
    if (!materials.empty() && std::ranges::find(materials, material) == materials.end()) continue;

    const auto place = [&](int vertex) { return TransformPoint(object.object_to_world, mesh.vertex[vertex]); };
    const auto& [a, b, c] = mesh.index[k];
    triangles.push_back({place(a), place(mirrored ? c : b), place(mirrored ? b : c)});
  }
}

}  // namespace

std::size_t CountMissingObjects(const world::World& world, const world::ScatterSources& sources) {
  std::size_t count = 0;
  for (const auto& surface : sources.surfaces) {
    // An id that is listed in two surfaces counts twice, which does no harm as the number is only
    // compared with an earlier one.
    count += std::ranges::count_if(surface.objects, [&](util::UUID id) { return !FindObject(world, id); });
  }
  return count;
}

bool IsSurfaceDirty(const world::World& world, const world::ScatterSources& sources) {
  const auto is_dirty = [&](util::UUID id) {
    const auto found = FindObject(world, id);
    // A missing object is not dirty; its disappearance shows in CountMissingObjects instead.
    return found && (found->object.Has<world::Dirty>() || found->mesh.Has<world::Dirty>());
  };
  return std::ranges::any_of(sources.surfaces,
                             [&](const auto& surface) { return std::ranges::any_of(surface.objects, is_dirty); });
}

std::vector<SurfaceTriangle> GatherTriangles(const world::World& world, const world::ScatterSources& sources) {
  std::vector<SurfaceTriangle> triangles;
  for (const auto& surface : sources.surfaces) {
    for (const util::UUID id : surface.objects) {
      const auto found = FindObject(world, id);
      if (!found || !found->mesh.Has<world::Mesh>()) continue;
      const auto& object = found->object.Get<world::Object>();
      if (!object.visible) continue;

      const world::TriangleMesh& mesh = *found->mesh.Get<world::Mesh>().mesh;
      // AppendTriangles reads vertices without checking the indices, so a bad mesh has to be
      // rejected as a whole before it gets there.
      if (!world::HasValidIndices(mesh)) {
        spdlog::warn("Mesh {} has triangles with vertices that don't exist and is left out of scatters.",
                     object.mesh_id);
        continue;
      }
      AppendTriangles(object, mesh, surface.materials, triangles);
    }
  }
  return triangles;
}

}  // namespace scatter
