#pragma once

#include <assimp/scene.h>

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "cgmath/Affine3d.h"
#include "cgmath/Bounds.h"
#include "imaging/ImageLoader.h"
#include "util/Path.h"
#include "util/UUID.h"
#include "world/World.h"

namespace importer {

struct MeshEntry {
  util::UUID mesh_id{0};
  cgmath::Bounds3f bounds;           // in the space of its objects
  cgmath::Affine3d objects_to_file;  // where the file has its vertices
  bool valid = false;                // it has triangles, and so an entity
};

// One import while it runs. Materials, meshes and images are made when something first needs them.
struct AssimpImportContext {
  const aiScene& scene;
  util::Path scene_dir;
  std::string extension;  // lower case, with its dot
  util::Path embedded_texture_dir;
  imaging::ImageLoader image_loader;
  world::World& world;
  cgmath::Affine3d root_transform;  // from Assimp's space, y up, to the world's

  std::vector<std::optional<util::UUID>> materials;
  std::vector<std::optional<MeshEntry>> meshes;
  std::vector<std::vector<cgmath::Matrix3x3>> placements;  // of each mesh, from the file's coordinates to the world
  std::unordered_map<std::string, std::optional<util::UUID>> textures;  // image entities by the path in the material

  cgmath::Bounds3f bounds;  // of everything placed so far
  std::size_t object_count = 0;
  std::size_t light_count = 0;
};

inline cgmath::Affine3d ToAffine(const aiMatrix4x4& m) {
  return {{{m.a1, m.a2, m.a3, m.b1, m.b2, m.b3, m.c1, m.c2, m.c3}}, {m.a4, m.b4, m.c4}};
}

// The placement of a node in Assimp's space; the identity where there is none.
inline aiMatrix4x4 ComputeGlobalTransform(const aiNode* node) {
  aiMatrix4x4 transform;
  for (; node; node = node->mParent) transform = node->mTransformation * transform;
  return transform;
}

}  // namespace importer
