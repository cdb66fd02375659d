#include "AssimpDialect.h"

#include <assimp/commonMetaData.h>

#include <cmath>
#include <string_view>

namespace importer {
namespace {

// Which program wrote the file, if it is one of Collada.
std::string GetColladaProgram(const aiScene& scene, const std::string& extension) {
  aiString program;
  if (extension == ".dae" && scene.mMetaData) scene.mMetaData->Get(AI_METADATA_SOURCE_GENERATOR, program);
  return program.C_Str();
}

}  // namespace

aiTextureType GetMetallicRoughnessType(const std::string& extension) {
  return IsGltf(extension) ? aiTextureType_UNKNOWN : aiTextureType_NONE;
}

aiMatrix3x3 GetUvTransform(const aiMaterial& material, const std::string& extension) {
  if (!IsGltf(extension)) return {};

  // A mesh has one set of coordinates. Where there is a colour texture, it decides.
  for (const aiTextureType type :
       {aiTextureType_BASE_COLOR, aiTextureType_DIFFUSE, aiTextureType_NORMALS, aiTextureType_UNKNOWN}) {
    if (material.GetTextureCount(type) == 0) continue;
    aiUVTransform stored;
    if (material.Get(AI_MATKEY_UVTRANSFORM(type, 0), stored) != aiReturn_SUCCESS) break;

    // Assimp has folded the change of the centre into the translation.
    const auto [scale_u, scale_v] = stored.mScaling;
    const float cosine = std::cos(stored.mRotation), sine = std::sin(stored.mRotation);
    const float offset_u = stored.mTranslation.x - 0.5f * scale_u * (1 - cosine + sine);
    const float offset_v = stored.mTranslation.y + 0.5f * scale_v * (sine + cosine - 1) + 1 - scale_v;
    return {cosine * scale_u, sine * scale_v, offset_u, -sine * scale_u, cosine * scale_v, offset_v, 0, 0, 1};
  }
  return {};
}

bool HasScreenColors(const aiScene& scene, const std::string& extension) {
  return GetColladaProgram(scene, extension).find("SketchUp") != std::string::npos;
}

bool HasSkinsInTheirNodes(const aiScene& scene, const std::string& extension) {
  return GetColladaProgram(scene, extension).starts_with("Blender");
}

ConeAngles GetConeAngles(const aiLight& light, const std::string& extension) {
  ConeAngles angles{light.mAngleInnerCone, light.mAngleOuterCone};
  if (extension == ".fbx" || extension == ".dae") angles = {angles.inner / 2, angles.outer / 2};
  // Collada knows one angle; the outer one is Assimp's guess.
  if (extension == ".dae") angles.outer = angles.inner;
  return angles;
}

float GetHorizontalFov(const aiCamera& camera, const std::string& extension) {
  if (!IsGltf(extension)) return camera.mHorizontalFOV;

  // The vertical angle times the aspect ratio, which isn't the horizontal angle.
  const float aspect = camera.mAspect > 0 ? camera.mAspect : 16.0f / 9.0f;
  const float vertical = camera.mAspect > 0 ? camera.mHorizontalFOV / camera.mAspect : camera.mHorizontalFOV;
  return 2 * std::atan(std::tan(vertical / 2) * aspect);
}

bool HasView(const aiCamera& camera, const std::string& extension) {
  // The 3DS reader puts a fixed direction in the place of the file's.
  if (extension == ".3ds") return false;
  // Collada angles that couldn't be read are a quarter of pi, but in degrees.
  constexpr float kUnread = 0.0138f;
  return camera.mHorizontalFOV > (extension == ".dae" ? kUnread : 0.0f);
}

aiVector3D GetPosition(const aiLight& light, const std::string& extension) {
  // There it repeats the node's own translation, ...
  return extension == ".3ds" ? aiVector3D() : light.mPosition;
}

aiVector3D GetPosition(const aiCamera& camera, const std::string& extension) {
  // ... and for the cameras of glTF, too.
  return IsGltf(extension) ? aiVector3D() : camera.mPosition;
}

bool HasNoTriangles(const std::string& error) {
  // Without any mesh, the materials are the first to be missed.
  return error == "No meshes remaining" || error == "No materials remaining";
}

const char* GetReaderHint(const std::string& extension) { return extension == ".stlb" ? "stl" : nullptr; }

}  // namespace importer
