#pragma once

#include <set>

#include "openskp/scenes/SceneRecords.h"
#include "scenes/FaceGroups.h"

namespace openskp {

// What an instance hands down to everything in it. As it stands here, it is that of the model.
struct Inherited {
  Transform transform;  // into the world
  std::string layer = kDefaultLayer;
  std::optional<Rgba> color;
};

struct PlacedInstance {
  Inherited inherited;
  const Definition* definition = nullptr;  // null when it is missing
  std::string base_name;                   // its own, or that of its definition if somebody chose it; may be empty
  std::string attribute_name;              // from its dictionaries; may be empty
  DictionaryTexts dictionaries;            // without those that the host keeps for itself
};

// The rules that both scene builders follow, and the materials and textures that one build has met.
class SceneBuild {
 public:
  // Throws when the model is too large to expand.
  SceneBuild(const RawParsed& raw, const ParseOptions& options);

  // Every instance is entered before what it holds, and left after that.
  PlacedInstance enter(const Instance& instance, const Inherited& parent);
  void leave(const PlacedInstance& instance);
  std::uint64_t instance_count() const { return instance_count_; }

  // Of faces without a material.
  Rgba default_color(const Inherited& inherited) const;
  FaceGroups group_faces(const GeometryBuilder& geometry, const Rgba& default_color);
  SubMesh assemble_sub_mesh(const MaterialKey& key, const FaceGroup& group, const Transform& transform);

  std::vector<SceneMaterial> materials;
  std::vector<SceneTexture> textures;

 private:
  std::optional<std::size_t> resolve_texture(const std::shared_ptr<RawMaterial>& material);
  std::size_t register_material(const MaterialKey& key);

  const RawParsed& raw_;
  const ParseOptions& options_;
  std::set<const Definition*> entered_;
  std::uint64_t instance_count_ = 0;
  std::map<MaterialKey, std::size_t> material_indices_;
  std::map<const ByteBuffer*, std::size_t> texture_indices_;
};

inline Point to_scene_axes(const Point& p) { return {p.x, p.z, -p.y}; }
inline Point world_origin_mm(const Transform& transform) { return transform_point(transform, {}) * 25.4; }

// Such as "Group#3" or "Component12#40".
bool is_generated_definition_name(std::string_view name);

}  // namespace openskp
