#pragma once

#include <assimp/scene.h>

#include <string>

// What Assimp 5.2 leaves to its users: the same member means different things after different readers.
namespace importer {

inline bool IsGltf(const std::string& extension) { return extension == ".glb" || extension == ".gltf"; }

// Where a texture of metallic in blue and roughness in green is found. Nothing has a texture of the type "none".
aiTextureType GetMetallicRoughnessType(const std::string& extension);

// What a glTF material's texture transform does to coordinates, as they come from the importer's steps. Assimp's own
// step for that turns and scales about another centre. Other formats get the identity: that step suits them.
aiMatrix3x3 GetUvTransform(const aiMaterial& material, const std::string& extension);

// Whether normals are Assimp's guess. Those of 3DS files are round at every edge that isn't in a smoothing group.
inline bool HasGuessedNormals(const std::string& extension) { return extension == ".3ds"; }

// Whether colours are those of a screen, in sRGB. SketchUp writes them so into Collada files; all others are linear.
bool HasScreenColors(const aiScene& scene, const std::string& extension);

// Whether joints hold a mesh in the space of its node. Blender writes Collada files so; elsewhere the node doesn't
// count.
bool HasSkinsInTheirNodes(const aiScene& scene, const std::string& extension);

// Radians.
struct ConeAngles {
  float inner = 0, outer = 0;  // from the axis to the edge
};
ConeAngles GetConeAngles(const aiLight& light, const std::string& extension);

// The whole horizontal angle of view in radians.
float GetHorizontalFov(const aiCamera& camera, const std::string& extension);

// Whether the camera still knows where it looked in the file.
bool HasView(const aiCamera& camera, const std::string& extension);

// In the space of the light's or camera's node.
aiVector3D GetPosition(const aiLight& light, const std::string& extension);
aiVector3D GetPosition(const aiCamera& camera, const std::string& extension);

// Whether an import failed because the file has nothing but points and lines, or cameras, lights and animations.
bool HasNoTriangles(const std::string& error);

// The reader that has to be named for files whose extension Assimp doesn't know; null for all others.
const char* GetReaderHint(const std::string& extension);

}  // namespace importer
