/*
 * Reads and writes materials, their emission and their persistent ids as JSON. A material's
 * variant is stored under the name that MaterialType gives its index, and reading casts the type
 * back to an index, so the enum and the variant must keep the same order.
 */
#include <stdexcept>

#include "documents/json/KindJson.h"
#include "world/documents/Json.h"

namespace world {

void to_json(nlohmann::json& json, const MaterialData& material) {
  const auto data = std::visit([](const auto& kind) { return nlohmann::json(kind); }, material);
  json = WriteKind(GetName(MaterialType(material.index())), data);
}

void from_json(const nlohmann::json& json, MaterialData& material) {
  if (!json.is_object() || !json.contains("type")) {
    throw std::runtime_error("JSON object does not contain 'type' field for material");
  }
  const auto type = json.at("type").get<MaterialType>();
  ReadKind(json.at("data"), static_cast<std::size_t>(type), material);
}

// The mode must be read first, since the step for older documents depends on it: kColor with
// use_color_texture set becomes kTexture, while another mode stays as it is.
void from_json(const nlohmann::json& json, Emission& emission) {
  util::ReadLenient(json, emission);

  // Older documents had no mode of its own for it.
  if (json.is_object() && emission.mode == EmissionMode::kColor && json.value("use_color_texture", false)) {
    emission.mode = EmissionMode::kTexture;
  }
}

namespace detail {

constexpr const char* kPersistentMaterialId = "sketchup_persistent_material_id";

void to_json(nlohmann::json& json, const SketchUpPersistentMaterialId& id) {
  json = {{kPersistentMaterialId, id.Value()}};
}

void from_json(const nlohmann::json& json, SketchUpPersistentMaterialId& id) {
  // Cleared first, so that a document without the key leaves no former id behind.
  id = {};
  if (!json.is_object() || !json.contains(kPersistentMaterialId)) return;
  id = SketchUpPersistentMaterialId(util::ReadJsonNumber<long long>(json[kPersistentMaterialId]));
}

}  // namespace detail

}  // namespace world
