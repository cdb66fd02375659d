#pragma once

#include <memory>
#include <unordered_map>
#include <utility>

#include "cgmath/Affine3d.h"
#include "world/rendering/SharedTable.h"
#include "world/scene/Mesh.h"
#include "world/scene/Object.h"

namespace engine {

// A square of two triangles from (0, 0) to (1, 1) in the xy plane, seen from above, with texture coordinates like x and
// y.
inline world::TriangleMesh MakeSquare() {
  world::TriangleMesh mesh;
  mesh.vertex = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
  mesh.index = {{0, 1, 2}, {0, 2, 3}};
  mesh.normal = {{0, 0, 1}, {0, 0, 1}, {0, 0, 1}, {0, 0, 1}};
  mesh.texture_coord = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
  mesh.triangle_material = {util::UUID(0), util::UUID(0)};
  return mesh;
}

inline world::Mesh MakeMesh(world::TriangleMesh mesh) {
  return {std::make_shared<const world::TriangleMesh>(std::move(mesh))};
}

inline world::Object MakeObject(util::UUID mesh_id, const cgmath::Affine3d& transform = cgmath::kIdentityTransform) {
  world::Object object;
  object.mesh_id = mesh_id;
  object.object_to_world = transform;
  return object;
}

// A part of a snapshot.
template <class T>
std::shared_ptr<const world::SharedTable<T>> MakeTable(const std::unordered_map<util::UUID, T>& values) {
  auto table = std::make_shared<world::SharedTable<T>>();
  for (const auto& [id, value] : values) table->Set(id, value);
  return table;
}

}  // namespace engine
