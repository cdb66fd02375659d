#pragma once

#include <vector>

#include "cgmath/Affine3d.h"

namespace importer {

// From a file's coordinates of a mesh to those of its objects, which are upright and in metres: textures without
// coordinates of their own are projected there. Files keep their turn and their unit in the whole scene, in a node or
// in each one, so it is the placements in the world that tell. Where these differ, the one of the middle size counts.
cgmath::Transform3d GetObjectSpace(std::vector<cgmath::Matrix3x3> placements);

}  // namespace importer
