#pragma once

#include <assimp/scene.h>

#include <string>

namespace importer {

// Moves the vertices of glTF and Collada meshes with a skeleton to where its joints hold them, in the pose that the
// file has outside of its animations. Without them they lie as they were made, which may be in other units and on the
// back. Other formats place such meshes by their nodes.
void PoseMeshes(aiScene& scene, const std::string& extension);

}  // namespace importer
