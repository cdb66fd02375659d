/*
 * Turns the raw result of a parser into the model that callers use. Layer ids on instances and
 * faces become names first; then the large parts are moved over, and layers, pages and materials
 * are built from the tables that stay in raw. The remaining functions work on the finished model:
 * they find materials by their ids in the file and write textures to disk.
 */
#include "openskp/SkpModel.h"

#include <fstream>

#include "BinaryReader.h"
#include "Find.h"

namespace openskp {
namespace {

void resolve_layers(GeometryBuilder& geometry, const RawParsed& raw, const ParseOptions& options) {
  const auto resolve = [&](std::string& layer) {
    // A layer that cannot be resolved keeps the text it had.
    if (auto name = resolve_layer_id(layer, raw, options)) layer = std::move(*name);
  };
  for (Instance& instance : geometry.instances) resolve(instance.layer);
  for (auto& [id, face] : geometry.faces) resolve(face.layer);
}

void add_layers(RawParsed& raw, SkpModel& model) {
  for (const std::string& name : raw.layer_order) {
    if (const Rgb* color = find(raw.layer_colors, name)) {
      // The subscripts add a default entry for a layer without a hidden flag or dictionaries,
      // which is why raw is not const here.
      model.layers.push_back({name, *color, raw.layer_hidden[name], raw.layer_dictionaries[name]});
    }
  }
}

void add_pages(const RawParsed& raw, SkpModel& model) {
  for (const RawPage& source : raw.pages) {
    Page page{.name = source.name, .camera = source.camera, .selected = source.selected};
    for (const Id id : source.hidden_layer_ids) {
      // Ids without a known name are left out of the page.
      if (const std::string* name = find(raw.layer_names, id)) page.hidden_layers.push_back(*name);
    }
    model.pages.push_back(std::move(page));
  }
}

void add_materials(const RawParsed& raw, SkpModel& model) {
  // Keyed by address, because an id can reach a material through its name or its folder and must
  // end at the same position.
  std::map<const RawMaterial*, std::size_t> positions;
  for (const auto& [name, source] : raw.materials_by_name) {
    // Taken before the push, when the size is the index the new material will get.
    positions[source.get()] = model.materials.size();
    model.materials.push_back({.name = source->name,
                               .red = static_cast<std::uint8_t>(source->red),
                               .green = static_cast<std::uint8_t>(source->green),
                               .blue = static_cast<std::uint8_t>(source->blue),
                               .alpha = static_cast<std::uint8_t>(source->alpha),
                               .opacity = source->opacity,
                               .texture = source->texture,
                               .type_is_2 = source->type_flag,
                               .colorize_type = source->colorize_type});
  }
  for (const auto& [id, name] : raw.material_names) {
    // An id without a material gives a null pointer, which is not among the keys, and is skipped.
    const std::size_t* position = find(positions, find_material(raw, id).get());
    if (!position) continue;
    // When ids 4 and 9 lead to one material, the first one met becomes its id, and the index sends
    // both to its position.
    if (!model.materials[*position].id) model.materials[*position].id = id;
    model.material_index[id] = *position;
  }
}

}  // namespace

SkpModel build_skp_model(RawParsed&& raw, const ParseOptions& options) {
  for (auto& [id, definition] : raw.definitions) resolve_layers(definition.geometry, raw, options);
  resolve_layers(raw.root.geometry, raw, options);

  // The add functions below still read raw, so a member they use must not be moved out here.
  SkpModel model{.version = std::move(raw.version),
                 .units = std::move(raw.units),
                 .definitions = std::move(raw.definitions),
                 .camera = raw.camera,
                 .dimensions = std::move(raw.dimensions),
                 .styles = std::move(raw.styles),
                 .attribute_dictionaries = std::move(raw.model_dictionaries),
                 .root = std::move(raw.root),
                 .incomplete_lists = std::move(raw.incomplete_lists)};
  add_layers(raw, model);
  add_pages(raw, model);
  add_materials(raw, model);
  return model;
}

// The pointer leads into model.materials and holds only as long as that vector is neither changed
// nor destroyed. The index stores positions, so it stays right in a copy of the model.
const Material* find_material(const SkpModel& model, Id id) {
  const std::size_t* position = find(model.material_index, id);
  return position ? &model.materials[*position] : nullptr;
}

// The pointers lead into the given model, which must outlive the map.
std::map<Id, const Material*> materials_by_id(const SkpModel& model) {
  std::map<Id, const Material*> materials;
  for (const auto& [id, position] : model.material_index) materials[id] = &model.materials[position];
  return materials;
}

void write_texture(const Texture& texture, const std::filesystem::path& path) {
  // A logic_error, unlike the failures of the disk below: the caller has to check for image data
  // first.
  if (!texture.image_data) throw std::logic_error("Texture '" + texture.name + "' has no image data");
  std::ofstream file(path, std::ios::binary);
  if (!file) throw std::runtime_error("Cannot open texture output: " + path.string());
  file << as_chars(*texture.image_data);
  // Closing writes out what is still buffered, so a full disk shows in the test below; the
  // destructor would hide it.
  file.close();
  if (!file) throw std::runtime_error("Failed to write texture: " + path.string());
}

}  // namespace openskp
