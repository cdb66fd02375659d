#pragma once

#include "openskp/RawParsed.h"
#include "openskp/scenes/SceneRecords.h"

namespace openskp {

// What is told of a placed instance, or of the model itself.
struct Occurrence {
  std::string name;
  std::string definition_name;
  std::string layer;
  Point position;             // millimetres in the file's axes
  AttributeTexts properties;  // its dynamic attributes
  DictionaryTexts attributes;
};

struct InstanceNode : Occurrence {
  std::vector<InstanceNode> children;
};

// The owner of a primitive.
struct SceneMesh : Occurrence {
  std::string path;  // such as "ROOT / Table / Leg"
};

struct ScenePrimitive : SubMesh {
  std::string mesh_name;
};

// A model with every instance expanded into triangles where it stands.
struct FlatScene {
  InstanceNode root;
  std::map<std::string, SceneMesh> meshes;  // one a primitive
  std::vector<ScenePrimitive> primitives;
  std::vector<SceneMaterial> materials;
  std::vector<SceneTexture> textures;
  std::map<std::string, bool> layer_hidden;
};

// Both throw a SkpParseError for a definition that holds itself, and beyond the limits of count_placements.
FlatScene build_scene_raw(const RawParsed& raw, const ParseOptions& options = {});
FlatScene parse_skp_scene(Bytes file, const ParseOptions& options = {});

}  // namespace openskp
