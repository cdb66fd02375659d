#pragma once

#include <algorithm>
#include <cstddef>
#include <memory>
#include <vector>

#include "cgmath/Tuple.h"
#include "cgmath/Vector.h"
#include "util/UUID.h"
#include "world/Forward.h"

namespace world {

// Vertices in metres. `normal` and `texture_coord` are empty or as long as `vertex`, `triangle_material` is as long as
// `index`. A triangle whose material is 0 takes the material of the object that shows it.
struct TriangleMesh {
  std::vector<cgmath::Point3f> vertex;
  std::vector<cgmath::Tuple3<int>> index;
  std::vector<cgmath::Normal3f> normal;
  std::vector<cgmath::Point2f> texture_coord;
  std::vector<util::UUID> triangle_material;

  friend bool operator==(const TriangleMesh&, const TriangleMesh&) = default;
};

// Whether every triangle's vertices exist. A mesh of which that isn't true is left out of everything that goes through
// its triangles.
inline bool HasValidIndices(const TriangleMesh& mesh) {
  const auto exists = [&](int vertex) { return vertex >= 0 && static_cast<std::size_t>(vertex) < mesh.vertex.size(); };
  return std::ranges::all_of(mesh.index, [&](const auto& t) { return exists(t.x) && exists(t.y) && exists(t.z); });
}

// Geometry that objects place in the scene. It is never null and never changed in place, so that copies and render
// snapshots share it: a changed mesh gets a new TriangleMesh.
struct Mesh {
  std::shared_ptr<const TriangleMesh> mesh = std::make_shared<const TriangleMesh>();

  friend bool operator==(const Mesh&, const Mesh&) = default;
};

// Notice in the context: at least one mesh was deleted. Whoever deletes meshes leaves it there.
struct MeshDeleted {};

Entity CreateMeshEntity(World& world, const Mesh& mesh);

}  // namespace world
