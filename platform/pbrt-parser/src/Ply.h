#pragma once

#include <string>

#include "pbrtParser/Scene.h"

namespace pbrt {

// Adds the triangles of a PLY file, text or binary, to a mesh; quads are split, larger polygons fanned.
// Throws std::runtime_error with the file's name.
void ReadPly(const std::string& file, TriangleMesh& mesh);

}  // namespace pbrt
