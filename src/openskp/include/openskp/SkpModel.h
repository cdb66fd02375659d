#pragma once

#include <deque>
#include <filesystem>
#include <unordered_map>

#include "openskp/RawParsed.h"

namespace openskp {

struct Layer {
  std::string name;
  Rgb color = {};
  bool hidden = false;
  DictionaryTexts attribute_dictionaries;
};

struct Material {
  std::string name;
  std::uint8_t red = 200, green = 200, blue = 200, alpha = 255;
  double opacity = 1;
  std::optional<Id> id;  // the smallest of those that name it
  std::optional<Texture> texture;
  bool type_is_2 = false;  // its texture is colorized
  std::int32_t colorize_type = 0;
};

struct Page {
  std::string name;
  RawCamera camera;
  std::vector<std::string> hidden_layers;
  bool selected = false;
};

// A model with its tables resolved. Lengths are inches, texts are valid UTF-8.
struct SkpModel {
  std::string version = "unknown";
  std::optional<std::string> units;
  Definitions definitions;
  std::vector<Layer> layers;
  std::vector<Page> pages;
  std::optional<Camera> camera;
  std::vector<Dimension> dimensions;
  std::deque<Material> materials;  // by name
  std::vector<RawStyle> styles;
  Dictionaries attribute_dictionaries;
  Definition root = make_root_definition();
  std::unordered_map<Id, std::size_t> material_index;  // into `materials`
  std::vector<IncompleteList> incomplete_lists;
};

SkpModel build_skp_model(RawParsed&& raw, const ParseOptions& options);

// Null for an unknown id.
const Material* find_material(const SkpModel& model, Id id);
std::map<Id, const Material*> materials_by_id(const SkpModel& model);

// Writes the image file of a texture, or throws.
void write_texture(const Texture& texture, const std::filesystem::path& path);

}  // namespace openskp
