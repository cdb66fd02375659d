/*
 * Works out what an instance inherits and is called, and turns groups of triangles into meshes
 * with numbered materials and textures. A scene builder calls enter, handles the contents with the
 * inherited state it got back, and then calls leave; the set of entered definitions lives between
 * the two and exposes recursion. Grouping faces registers textures, and assembling a mesh
 * registers its material, so the indices in the results refer to the public lists of the same
 * object.
 */
#include "scenes/SceneBuild.h"

#include <algorithm>

#include "Find.h"
#include "openskp/Placements.h"
#include "openskp/SkpParseError.h"

namespace openskp {
namespace {

constexpr std::uint64_t kInstancesPerReport = 500;

// Takes the first text that isn't empty, dictionary by dictionary. A "code" in an earlier
// dictionary therefore wins over a "name" in a later one.
std::string find_attribute_name(const DictionaryTexts& dictionaries) {
  for (const auto& [name, attributes] : dictionaries) {
    for (const char* key : {"name", "label", "code"}) {
      if (const std::string* text = find(attributes, key); text && !text->empty()) return *text;
    }
  }
  return {};
}

void append(std::vector<float>& values, const Point& point) {
  for (const double value : {point.x, point.y, point.z}) values.push_back(static_cast<float>(value));
}

}  // namespace

SceneBuild::SceneBuild(const RawParsed& raw, const ParseOptions& options) : raw_(raw), options_(options) {
  count_placements(raw.root, raw.definitions);
}

// Layer and colour fall back to the parent's when the instance has none of its own, and the
// transform is composed with the parent's.
PlacedInstance SceneBuild::enter(const Instance& instance, const Inherited& parent) {
  const auto color = material_color(find_material(raw_, instance.material_id));
  PlacedInstance placed{
      .inherited = {compose_transforms(parent.transform, apply_divisor(instance.transform)),
                    resolve_layer_id(instance.layer, raw_, options_).value_or(parent.layer),
                    color ? color : parent.color},
      .definition = instance.definition_id ? find(raw_.definitions, *instance.definition_id) : nullptr,
      .base_name = instance.name,
      .dictionaries = dictionaries_to_strings(instance.attribute_dictionaries)};
  // These go before the search for a name, so that their entries can't supply one.
  for (const char* name : {kDynamicAttributes, "SU_InstanceSet"}) placed.dictionaries.erase(name);
  placed.attribute_name = find_attribute_name(placed.dictionaries);
  if (!placed.definition) return placed;

  // The set holds just the definitions on the way from the root to here. The same definition twice
  // side by side is fine, as the first was left before the second is entered; inside itself it
  // would never end.
  if (!entered_.insert(placed.definition).second) {
    throw SkpParseError("Recursive component definition",
                        {.stage = ParseStage::kBuildScene, .definition_id = instance.definition_id});
  }
  if (placed.base_name.empty() && !is_generated_definition_name(placed.definition->name)) {
    placed.base_name = placed.definition->name;
  }
  return placed;
}

// Must follow enter for every instance. Without a definition this erases a null pointer, which was
// never inserted, and only counts.
void SceneBuild::leave(const PlacedInstance& instance) {
  entered_.erase(instance.definition);
  if (++instance_count_ % kInstancesPerReport == 0) {
    // The total isn't tracked here, so the count stands for both numbers.
    report_progress(options_, ParseStage::kBuildScene, instance_count_, instance_count_);
  }
}

Rgba SceneBuild::default_color(const Inherited& inherited) const {
  return inherited.color.value_or(layer_color(raw_, inherited.layer));
}

FaceGroups SceneBuild::group_faces(const GeometryBuilder& geometry, const Rgba& default_color) {
  return build_face_groups(raw_, geometry,
                           {[this](const auto& material) { return resolve_texture(material); }, default_color});
}

SubMesh SceneBuild::assemble_sub_mesh(const MaterialKey& key, const FaceGroup& group, const Transform& transform) {
  SubMesh mesh{.material_index = register_material(key)};
  for (const FaceGroup::Corner& corner : group.corners) {
    // Opposite normals can cancel out, and the corner then gets the file's upward axis.
    const Point normal = normalize(corner.normal_sum, 1e-6).value_or(Point{0, 0, 1});
    append(mesh.positions, to_scene_axes(transform_point(transform, corner.position) * kMetresPerInch));
    // A transform that flattens the normal to nothing leaves it as it was.
    append(mesh.normals, to_scene_axes(normalize(transform_normal(transform, normal), 1e-6).value_or(normal)));
    mesh.uvs.insert(mesh.uvs.end(), corner.uv.begin(), corner.uv.end());
  }
  // A mirroring transform turns triangles inside out, so (0, 1, 2) is written as (0, 2, 1) to keep
  // the front in front.
  const bool mirrors = transform_determinant(transform) < 0;
  for (const auto& [a, b, c] : group.triangles)
    mesh.indices.insert(mesh.indices.end(), {a, mirrors ? c : b, mirrors ? b : c});
  return mesh;
}

// Gives nothing when there is no image or its format isn't recognized. The address of the image is
// looked up first; only a new one is compared by content, so that equal images from different
// materials share an entry, under the first one's name.
std::optional<std::size_t> SceneBuild::resolve_texture(const std::shared_ptr<RawMaterial>& material) {
  const ByteBuffer* image = material && material->texture ? material->texture->image_data.get() : nullptr;
  const auto mime_type = image ? detect_image_mime(*image) : std::nullopt;
  if (!mime_type) return std::nullopt;
  if (const std::size_t* index = find(texture_indices_, image)) return *index;

  const std::size_t index = std::ranges::find(textures, *image, &SceneTexture::data) - textures.begin();
  if (index == textures.size()) textures.push_back({*image, *mime_type, material->texture->name});
  // The address is remembered even if the content was known, which saves the next comparison.
  return texture_indices_[image] = index;
}

std::size_t SceneBuild::register_material(const MaterialKey& key) {
  const auto [entry, is_new] = material_indices_.try_emplace(key, materials.size());
  if (is_new) {
    const auto [red, green, blue, alpha] = key.color;
    materials.push_back({.base_color = {red / 255.0, green / 255.0, blue / 255.0, alpha / 255.0},
                         .texture_index = key.texture,
                         .double_sided = key.double_sided});
  }
  return entry->second;
}

// In "Component12#40" the last character that isn't a digit is the '#' at 11. What stands before
// it loses its digits and leaves "Component", so the name counts as generated. "Group#" fails for
// want of digits after the '#', and "Door#2" because of its word.
bool is_generated_definition_name(std::string_view name) {
  constexpr std::string_view kDigits = "0123456789";
  const std::size_t hash = name.find_last_not_of(kDigits);
  if (hash == name.npos || name[hash] != '#' || hash + 1 == name.size()) return false;
  name = name.substr(0, hash);
  name = name.substr(0, name.find_last_not_of(kDigits) + 1);
  return name == "Group" || name == "Component";
}

}  // namespace openskp
