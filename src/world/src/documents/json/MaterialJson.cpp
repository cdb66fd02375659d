#include <stdexcept>

#include "documents/json/KindJson.h"
#include "world/documents/Json.h"
#include "world/materials/MaterialFields.h"

namespace world {

namespace {

// The members of a kind are those of its field table.
template <class M>
nlohmann::json WriteMaterial(const M& material) {
  const M defaults;
  nlohmann::json json;
  for (const auto& field : GetMaterialFields(material)) {
    json[std::string(field.name)] =
        std::visit([&](const auto& value) { return util::WriteJson(material.*value.member, defaults.*value.member); },
                   field.value);
  }
  return json;
}

template <class M>
void ReadMaterial(const nlohmann::json& json, M& material) {
  material = {};
  if (!json.is_object()) return;
  for (const auto& field : GetMaterialFields(material)) {
    const auto found = json.find(field.name);
    if (found == json.end()) continue;
    std::visit([&](const auto& value) { util::ReadJson(*found, material.*value.member); }, field.value);
  }
}

}  // namespace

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

void to_json(nlohmann::json& json, const GlassMaterial& glass) { json = WriteMaterial(glass); }
void from_json(const nlohmann::json& json, GlassMaterial& glass) { ReadMaterial(json, glass); }

void to_json(nlohmann::json& json, const MetalMaterial& metal) { json = WriteMaterial(metal); }
void from_json(const nlohmann::json& json, MetalMaterial& metal) { ReadMaterial(json, metal); }

void to_json(nlohmann::json& json, const PBRMaterial& pbr) { json = WriteMaterial(pbr); }
void from_json(const nlohmann::json& json, PBRMaterial& pbr) { ReadMaterial(json, pbr); }

void to_json(nlohmann::json& json, const WaterMaterial& water) { json = WriteMaterial(water); }
void from_json(const nlohmann::json& json, WaterMaterial& water) { ReadMaterial(json, water); }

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
  id = {};
  if (!json.is_object() || !json.contains(kPersistentMaterialId)) return;
  id = SketchUpPersistentMaterialId(util::ReadJsonNumber<long long>(json[kPersistentMaterialId]));
}

}  // namespace detail

}  // namespace world
