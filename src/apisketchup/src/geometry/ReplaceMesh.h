#pragma once

#include <memory>
#include <utility>

#include "world/Entity.h"
#include "world/scene/Mesh.h"

namespace su {

// Swaps the triangles of a mesh entity, which snapshots may share, for others. The same ones again leave it unmarked.
inline void ReplaceMesh(world::Entity entity, std::shared_ptr<const world::TriangleMesh> triangles) {
  auto& mesh = entity.Get<world::Mesh>().mesh;
  if (*mesh == *triangles) return;
  mesh = std::move(triangles);
  entity.MarkDirty();
}

}  // namespace su
