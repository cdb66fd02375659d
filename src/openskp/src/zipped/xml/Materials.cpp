/*
 * Turns each material description below the materials folder into a shared RawMaterial and files
 * it in the raw model under its name and its folder. read_materials walks the entry names,
 * read_material parses one description, and read_texture looks for its picture. Materials that
 * stand for layers also pass their colour on to the layer tables. A description that can't be
 * read, or holds no material element, is passed over and the walk goes on.
 */
#include <algorithm>

#include "BinaryReader.h"
#include "Texts.h"
#include "zipped/xml/Descriptions.h"
#include "zipped/xml/XmlScanner.h"

namespace openskp {
namespace {

constexpr std::string_view kFolder = "materials/";
constexpr std::string_view kLayerPrefix = "Layer_";

// The type of the fallback picks the type that is parsed: 128 reads an int, 0.0 a double. An
// absent attribute arrives as an empty string, so it isn't told apart from one without a number.
template <typename Number>
Number number_attribute(std::string_view attributes, std::string_view name, Number fallback) {
  return leading_number<Number>(xml_attribute(attributes, name)).value_or(fallback);
}

// The picture is the file that the texture names, or else any in its folder, or else that of an image element.
Texture read_texture(ZipContainer& zip, const std::string& entry, std::string_view xml, std::string_view attributes) {
  Texture texture{xml_attribute(attributes, "texturefilename"), number_attribute(attributes, "xscale", 0.0),
                  number_attribute(attributes, "yscale", 0.0)};
  // On failure the texture stays as it was, so the next place can be tried. A name from the
  // description is kept even if the picture comes from another file.
  const auto take = [&](const std::string& path) {
    auto data = zip.read_entry(path);
    if (!data) return false;
    texture.image_data = std::make_shared<const ByteBuffer>(std::move(*data));
    if (texture.name.empty()) texture.name = to_valid_utf8(path.substr(path.rfind('/') + 1));
    return true;
  };

  const std::string folder = entry.substr(0, entry.rfind('/') + 1);
  if (!texture.name.empty() && take(folder + texture.name)) return texture;

  // Takes the first match in the order of the entry names; the prefix test lets in subfolders too.
  const auto other = std::ranges::find_if(
      zip.entry_names(), [&](const std::string& name) { return name.starts_with(folder) && !name.ends_with(".xml"); });
  if (other != zip.entry_names().end() && take(*other)) return texture;

  std::string path = xml_attribute(find_start_tag(xml, "image").value_or(""), "path");
  // "./a.png" and "../a.png" both become "a.png". A path of nothing but dots and slashes finds
  // npos here, which erases all of it, and is then not looked up.
  path.erase(0, path.find_first_not_of("./"));
  // First relative to the material's folder, then from the root of the archive. If both fail, the
  // texture is returned without image data.
  if (!path.empty() && !take(folder + path)) take(path);
  return texture;
}

std::shared_ptr<RawMaterial> read_material(ZipContainer& zip, const std::string& entry) {
  const auto bytes = zip.read_entry(entry);
  if (!bytes) return nullptr;
  const std::string_view xml = as_chars(*bytes);
  const auto attributes = find_start_tag(xml, "material");
  if (!attributes) return nullptr;

  RawMaterial material{.name = xml_attribute(*attributes, "name"),
                       .red = number_attribute(*attributes, "colorred", 128),
                       .green = number_attribute(*attributes, "colorgreen", 128),
                       .blue = number_attribute(*attributes, "colorblue", 128),
                       .type_flag = xml_attribute(*attributes, "type") == "2",
                       .colorize_type = number_attribute(*attributes, "colorizetype", 0)};
  // Nameless materials share this key, so by name only the last of them can be found; the folder
  // still tells them apart.
  if (material.name.empty()) material.name = "unknown";
  // Without "usetrans" the "trans" value is ignored and the opacity keeps its default.
  if (xml_attribute(*attributes, "usetrans") == "1") {
    material.opacity = opacity_of(number_attribute(*attributes, "trans", 0.0));
  }
  if (const auto texture = find_start_tag(xml, "texture")) material.texture = read_texture(zip, entry, xml, *texture);
  return std::make_shared<RawMaterial>(std::move(material));
}

}  // namespace

void read_materials(ZipContainer& zip, RawParsed& raw) {
  for (const std::string& entry : zip.entry_names()) {
    if (!entry.starts_with(kFolder) || !entry.ends_with("material.xml")) continue;
    const auto material = read_material(zip, entry);
    if (!material) continue;

    const std::string below = entry.substr(kFolder.size());
    // Both maps share one object. A later entry with the same name replaces the earlier one here.
    raw.materials_by_name[material->name] = material;
    // "materials/Brick/material.xml" was cut to "Brick/material.xml" and gives the key "Brick".
    raw.materials_by_folder[to_valid_utf8(below.substr(0, below.find('/')))] = material;
    if (material->name.starts_with(kLayerPrefix)) {
      const std::string layer = material->name.substr(kLayerPrefix.size());
      set_layer_color(raw, layer,
                      {std::uint8_t(material->red), std::uint8_t(material->green), std::uint8_t(material->blue)});
      raw.layer_hidden[layer] = false;
    }
  }
}

}  // namespace openskp
