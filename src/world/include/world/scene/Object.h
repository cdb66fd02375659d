#pragma once

#include <optional>

#include "cgmath/Affine3d.h"
#include "cgmath/Tuple.h"
#include "util/UUID.h"
#include "world/Forward.h"

namespace world {

// Places a mesh in the scene. Many objects may share one mesh; an object whose mesh doesn't exist shows nothing.
struct Object {
  util::UUID mesh_id{0};
  cgmath::Affine3d object_to_world;
  cgmath::Affine3d local;  // relative to the parent object
  bool visible = true;
  std::optional<util::UUID> material_id;      // for triangles without a material of their own
  cgmath::Tuple2<float> texture_scale{1, 1};  // multiplies the texture coordinates of those triangles

  friend bool operator==(const Object&, const Object&) = default;
};

// Notice in the context: at least one object was deleted. Whoever deletes objects leaves it there.
struct ObjectDeleted {};

Entity CreateObjectEntity(World& world, const Object& object);

}  // namespace world
