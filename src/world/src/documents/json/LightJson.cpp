/*
 * Reads and writes the light components as JSON. A light's data is a variant that is stored as the
 * name of its kind plus the data of that kind. The variant's index is cast to LightType and back,
 * so both must list the kinds in the same order.
 */
#include <algorithm>
#include <stdexcept>

#include "documents/json/KindJson.h"
#include "world/documents/Json.h"

namespace world {

using LightData = decltype(Light::data);

void to_json(nlohmann::json& json, const LightData& light) {
  const auto data = std::visit([](const auto& kind) { return nlohmann::json(kind); }, light);
  json = WriteKind(GetName(LightType(light.index())), data);
}

void from_json(const nlohmann::json& json, LightData& light) {
  // A missing type gives this error, while missing data makes at() below throw the JSON library's
  // own.
  if (!json.is_object() || !json.contains("type")) throw std::invalid_argument("Missing 'type' field in light JSON");
  const auto type = json.at("type").get<LightType>();
  ReadKind(json.at("data"), static_cast<std::size_t>(type), light);
}

void from_json(const nlohmann::json& json, SpotLight& light) {
  util::ReadLenient(json, light);
  // Limits what the document says to zero or more: -2 becomes 0, and 1.5 stays.
  light.ies_strength = std::max(light.ies_strength, 0.0f);
}

void to_json(nlohmann::json& json, const LightToWorld& light_to_world) { json = light_to_world.transform; }

void from_json(const nlohmann::json& json, LightToWorld& light_to_world) { json.get_to(light_to_world.transform); }

void to_json(nlohmann::json& json, const FormerSketchUpSun& sun) { json = sun.light; }

void from_json(const nlohmann::json& json, FormerSketchUpSun& sun) { json.get_to(sun.light); }

void to_json(nlohmann::json& json, const SketchUpSun&) { json = nullptr; }

void from_json(const nlohmann::json&, SketchUpSun&) {}

}  // namespace world
