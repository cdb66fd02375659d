#pragma once

#include "openskp/RawParsed.h"
#include "openskp/scenes/SceneRecords.h"

namespace openskp {

// The faces of a definition in one colour for those that have no material.
struct MeshResource {
  std::string id;                   // "mesh_" and its place in the scene's list
  std::optional<Id> definition_id;  // none for the model's own faces
  std::string name;
  std::string cache_key;
  std::vector<SubMesh> sub_meshes;
};

struct InstancedNode {
  std::string name;
  bool name_is_generated = false;
  std::string definition_name;
  std::string layer;
  std::string guid;
  // Column by column, relative to the parent.
  std::array<double, 16> transform = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
  Point world_origin_mm;  // in the file's axes
  AttributeTexts dynamic_attributes;
  DictionaryTexts attribute_dictionaries;
  std::optional<std::string> mesh_id;
  std::vector<InstancedNode> children;
};

struct SceneBounds {
  Point min, max, size, center;
};

// A model as a tree of nodes that share their meshes.
struct InstancedScene {
  std::optional<SceneBounds> bounds;
  InstancedNode root;
  std::vector<MeshResource> meshes;
  std::vector<SceneMaterial> materials;
  std::vector<SceneTexture> textures;
  std::map<std::string, bool> layer_flags;  // true for a hidden one
};

// Both throw a SkpParseError for a definition that holds itself, and beyond the limits of count_placements.
InstancedScene build_instanced_scene_raw(const RawParsed& raw, const ParseOptions& options = {});
InstancedScene parse_skp_instanced_scene(Bytes file, const ParseOptions& options = {});

}  // namespace openskp
