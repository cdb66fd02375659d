/*
 * Bends meshes with bones into the pose of their joints, by rewriting positions and normals in
 * place. The walk goes from the root through the nodes and poses a mesh at the first node that
 * refers to it. All steps of the walk share the set of posed meshes, as a second turn would move
 * vertices that have already been moved.
 */
#include "assimp/Skeletons.h"

#include <cmath>
#include <set>
#include <span>
#include <vector>

#include "assimp/AssimpDialect.h"
#include "assimp/AssimpImportContext.h"

namespace importer {
namespace {

// Each vertex goes where its joints take it, by the share that each has in it.
void PoseMesh(const aiNode& root, const aiMatrix4x4& mesh_to_scene, aiMesh& mesh) {
  const aiMatrix4x4 scene_to_mesh = aiMatrix4x4(mesh_to_scene).Inverse();
  std::vector<aiVector3D> positions(mesh.mNumVertices), normals(mesh.mNumVertices);
  std::vector<float> weights(mesh.mNumVertices);
  for (const aiBone* bone : std::span(mesh.mBones, mesh.mNumBones)) {
    const aiNode* const joint = root.FindNode(bone->mName);
    // From right to left: from the mesh to the joint, on to the scene, and back to the space in
    // which the mesh keeps its vertices.
    const aiMatrix4x4 move = scene_to_mesh * ComputeGlobalTransform(joint) * bone->mOffsetMatrix;
    const float volume = aiMatrix3x3(move).Determinant();
    if (!joint || volume == 0 || !std::isfinite(volume)) continue;

    // The inverse transpose keeps normals at right angles to the surface where a joint stretches
    // it unevenly.
    const aiMatrix3x3 turn = aiMatrix3x3(move).Inverse().Transpose();
    for (const auto& [vertex, weight] : std::span(bone->mWeights, bone->mNumWeights)) {
      if (vertex >= mesh.mNumVertices) continue;
      weights[vertex] += weight;
      positions[vertex] += weight * (move * mesh.mVertices[vertex]);
      if (mesh.HasNormals()) normals[vertex] += weight * (turn * mesh.mNormals[vertex]).NormalizeSafe();
    }
  }
  for (unsigned i = 0; i < mesh.mNumVertices; ++i) {
    // Vertices without weight stay where they are. For the others the division makes up for
    // weights that don't add up to 1, such as 0.5 and 0.3.
    if (!(weights[i] > 0)) continue;
    mesh.mVertices[i] = positions[i] / weights[i];
    if (mesh.HasNormals()) mesh.mNormals[i] = normals[i].NormalizeSafe();
  }
}

void PoseMeshesOf(const aiNode& node, aiScene& scene, bool stay_in_nodes, std::set<unsigned>& posed) {
  for (const unsigned index : std::span(node.mMeshes, node.mNumMeshes)) {
    aiMesh& mesh = *scene.mMeshes[index];
    if (mesh.HasBones() && posed.insert(index).second) {
      PoseMesh(*scene.mRootNode, ComputeGlobalTransform(stay_in_nodes ? scene.mRootNode : &node), mesh);
    }
  }
  for (const aiNode* child : std::span(node.mChildren, node.mNumChildren)) {
    PoseMeshesOf(*child, scene, stay_in_nodes, posed);
  }
}

}  // namespace

void PoseMeshes(aiScene& scene, const std::string& extension) {
  std::set<unsigned> posed;
  if (scene.mRootNode) PoseMeshesOf(*scene.mRootNode, scene, HasSkinsInTheirNodes(scene, extension), posed);
}

}  // namespace importer
