#pragma once

#include <array>

#include "world/scene/Mesh.h"

namespace materialpreview {

inline constexpr float kSphereRadius = 0.5f;

// Around the origin, with its seam towards +Y. A texture repeats three times around it and keeps square texels.
world::TriangleMesh MakeSphereMesh(util::UUID material);

// The corners run counter-clockwise around the normal; texture coordinates run from 0 to `extent`.
void AddTexturedQuad(world::TriangleMesh& mesh, const std::array<cgmath::Point3f, 4>& corners, cgmath::Normal3f normal,
                     util::UUID material, cgmath::Tuple2<float> extent = {1, 1});

// Along the axes, with hard edges.
void AddBox(world::TriangleMesh& mesh, cgmath::Point3f lo, cgmath::Point3f hi, util::UUID material);

// A floor from `lo` to a wall that faces -Y and ends at `hi`.
world::TriangleMesh MakeFloorAndWallMesh(cgmath::Point3f lo, cgmath::Point3f hi, util::UUID material);

}  // namespace materialpreview
