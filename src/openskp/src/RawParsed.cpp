/*
 * Small rules over the raw tables of a parsed file, shared by the steps that fill them and those
 * that read them. Lookups by id take two steps, from the id to a name and from the name to a layer
 * color or material. What is not known gives nothing, null or grey, not an exception.
 */
#include "openskp/RawParsed.h"

#include <algorithm>

#include "BinaryReader.h"
#include "Find.h"
#include "Texts.h"

namespace openskp {
namespace {

constexpr Rgb kGrey = {136, 136, 136};

}  // namespace

std::optional<Camera> complete_camera(const RawCamera& camera) {
  if (!camera.eye || !camera.target) return std::nullopt;
  return Camera{*camera.eye,          *camera.target,      camera.up.value_or(Point{0, 0, 1}),
                camera.field_of_view, camera.orthographic, camera.orthographic_height};
}

void set_layer_color(RawParsed& raw, const std::string& name, Rgb color) {
  // The second member is true only for a new key, so a repeated name changes its color but keeps
  // its single place in the order.
  if (raw.layer_colors.insert_or_assign(name, color).second) raw.layer_order.push_back(name);
}

void add_default_layer(RawParsed& raw) {
  // The test keeps a color that the file has given, which set_layer_color would overwrite.
  if (!raw.layer_colors.contains(kDefaultLayer)) set_layer_color(raw, kDefaultLayer, kGrey);
  raw.layer_hidden.try_emplace(kDefaultLayer, false);
}

Rgba layer_color(const RawParsed& raw, const std::string& name) {
  const Rgb* known = find(raw.layer_colors, name);
  const auto [red, green, blue] = known ? *known : kGrey;
  return {red, green, blue, 255};
}

// Empty text and an unknown number give nothing, while text that does not start with a number is
// taken as the name itself.
std::optional<std::string> resolve_layer_id(const std::string& text, const RawParsed& raw,
                                            const ParseOptions& options) {
  if (text.empty()) return std::nullopt;
  const auto id = leading_number<Id>(text);
  if (!id) {
    report_log(options, kLogNotice, "Failed to resolve layer id '" + text + "' to a name");
    return text;
  }
  const std::string* name = find(raw.layer_names, *id);
  return name ? std::optional(*name) : std::nullopt;
}

// A transparency of 0.25 gives 0.75 and one above 1 gives 0; zero, negative values and NaN count
// as opaque.
double opacity_of(double transparency) { return transparency > 0 ? std::max(1 - transparency, 0.0) : 1; }

std::shared_ptr<RawMaterial> find_material(const RawParsed& raw, std::optional<Id> id) {
  const std::string* name = id ? find(raw.material_names, *id) : nullptr;
  if (!name) return nullptr;
  // The table by name has precedence; the one by folder is asked only when it has no match.
  for (const auto* table : {&raw.materials_by_name, &raw.materials_by_folder}) {
    if (const auto* material = find(*table, *name)) return *material;
  }
  return nullptr;
}

std::optional<Rgba> material_color(const std::shared_ptr<RawMaterial>& material) {
  if (!material) return std::nullopt;
  // Both factors are clamped before they are multiplied, so the result stays within 0 to 255:
  // alpha 200 at opacity 0.5 gives 100.
  const double alpha = std::clamp(material->alpha, 0, 255) * std::clamp(material->opacity, 0.0, 1.0);
  return Rgba{material->red, material->green, material->blue, static_cast<std::int32_t>(std::lround(alpha))};
}

std::optional<std::string> detect_image_mime(Bytes image) {
  if (has_bytes(image, 0, "\xFF\xD8\xFF")) return "image/jpeg";
  if (has_bytes(image, 0, "\x89PNG\r\n\x1A\n")) return "image/png";
  return std::nullopt;
}

}  // namespace openskp
