#pragma once

#include "world/Mesh.h"

namespace importer {

// Gives a mesh normals: triangles that meet at up to 80 degrees look like one round surface, sharper edges stay edges.
// Assimp has such a step, but can't split the vertices that files share across an edge, so that boxes look like pillows,
// and its time grows with the square of the mesh. The mesh must have valid indices.
void AddSmoothNormals(world::TriangleMesh& mesh);

}  // namespace importer
