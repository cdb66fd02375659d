#pragma once

#include "world/scene/Mesh.h"

// Normals for meshes whose file has none. Vertices that triangles share across an edge are split where the light has to
// change. The meshes must have valid indices.
namespace importer {

void AddFlatNormals(world::TriangleMesh& mesh);

// Triangles that meet at up to 80 degrees look like one round surface. Assimp has such a step, but can't split
// vertices, so that boxes look like pillows, and its time grows with the square of the mesh. Normals that the mesh has
// stay where they bend less.
void AddSmoothNormals(world::TriangleMesh& mesh);

}  // namespace importer
