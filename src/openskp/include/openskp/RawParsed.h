#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "openskp/Definition.h"
#include "openskp/ParseOptions.h"

namespace openskp {

using Rgb = std::array<std::uint8_t, 3>;
using Rgba = std::array<std::int32_t, 4>;

// Every model has this layer.
inline constexpr char kDefaultLayer[] = "Layer0";

struct Texture {
  std::string name;                              // of its file
  double width = 0, height = 0;                  // of one tile, in inches
  std::shared_ptr<const ByteBuffer> image_data;  // the image file; null when it is missing
};

struct RawMaterial {
  std::string name;
  std::int32_t red = 128, green = 128, blue = 128, alpha = 255;
  double opacity = 1;
  bool type_flag = false;  // its texture is colorized
  std::int32_t colorize_type = 0;
  std::optional<Texture> texture;
};

struct RawStyleItem {
  std::int32_t type = 0;
  std::string text;
};

// A watermark of a style.
struct RawScreenImage {
  std::string name;
  AttributeTexts attributes;
  std::string path, file_name;
  std::optional<ByteBuffer> data;
};

struct RawStyle {
  std::string name, description;
  std::optional<Rgb> color_2002, color_2003;  // of the items with these ids
  std::map<std::int32_t, RawStyleItem> items;
  std::vector<RawScreenImage> screen_images;
  std::string folder;
  bool matches_selection = false;
  bool matches_name_record = false;
  bool matches_selection_flagged = false;
};

// A camera record, which may lack any of its fields.
struct RawCamera {
  std::optional<Point> eye, target, up;
  double field_of_view = 35;  // vertical, in degrees
  bool orthographic = false;
  double orthographic_height = 0;
};

// One that is complete.
struct Camera {
  Point eye, target, up;
  double field_of_view = 35;
  bool orthographic = false;
  double orthographic_height = 0;
};

// A saved view, which the host calls a scene.
struct RawPage {
  std::string name;
  RawCamera camera;
  std::vector<Id> hidden_layer_ids;
  bool selected = false;
};

// A list of entities in the old layout that could not be read to its end. What was read is kept.
struct IncompleteList {
  std::optional<std::string> definition;  // its name; none for the model's own list
  std::uint64_t read = 0, count = 0;
  std::string cause;
};

// What a file of either layout holds, with its tables as they stand there.
struct RawParsed {
  std::string version = "unknown";
  std::optional<std::string> units;

  // A layer may be in some of these only.
  std::map<std::string, Rgb> layer_colors;
  std::vector<std::string> layer_order;
  std::map<std::string, bool> layer_hidden;
  std::map<std::string, DictionaryTexts> layer_dictionaries;
  std::map<Id, std::string> layer_names;

  std::vector<RawPage> pages;
  std::optional<Camera> camera;
  std::vector<Dimension> dimensions;

  std::map<Id, std::string> material_names;
  std::map<std::string, std::shared_ptr<RawMaterial>> materials_by_name, materials_by_folder;
  std::vector<RawStyle> styles;

  Definitions definitions;
  Definition root = make_root_definition();
  Dictionaries model_dictionaries;
  std::vector<IncompleteList> incomplete_lists;
};

// Nothing without eye and target.
std::optional<Camera> complete_camera(const RawCamera& camera);

// Enters a layer with its colour, or changes the colour of the one with this name.
void set_layer_color(RawParsed& raw, const std::string& name, Rgb color);
void add_default_layer(RawParsed& raw);
// Grey for an unknown layer.
Rgba layer_color(const RawParsed& raw, const std::string& name);

// The layer that the `layer` of a face or an instance stands for; nothing when that is empty or an unknown id. A text
// that is no id is reported, and taken for the name.
std::optional<std::string> resolve_layer_id(const std::string& text, const RawParsed& raw, const ParseOptions& options);

// From 0 to 1, whatever a file says.
double opacity_of(double transparency);

std::shared_ptr<RawMaterial> find_material(const RawParsed& raw, std::optional<Id> id);
// Alpha includes the opacity.
std::optional<Rgba> material_color(const std::shared_ptr<RawMaterial>& material);

// Of PNG and JPEG files.
std::optional<std::string> detect_image_mime(Bytes image);

}  // namespace openskp
