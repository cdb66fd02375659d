/*
 * Writes a scatter input as an object that has materials and a material only where there are some,
 * and reads it member by member over a default input, so that missing members keep their defaults.
 */
#include "world/documents/Json.h"

namespace world {

void to_json(nlohmann::json& json, const ScatterInput& input) {
  json = {{"role", input.role}, {"ref", input.ref}, {"weight", util::WriteJson(input.weight, ScatterInput().weight)}};
  if (!input.materials.empty()) json["materials"] = input.materials;
  if (input.material) json["material"] = *input.material;
}

void from_json(const nlohmann::json& json, ScatterInput& input) {
  input = {};
  // Anything but an object leaves the defaults, without an error.
  if (!json.is_object()) return;
  if (const auto role = json.find("role"); role != json.end()) role->get_to(input.role);
  if (const auto ref = json.find("ref"); ref != json.end()) ref->get_to(input.ref);
  if (const auto materials = json.find("materials"); materials != json.end()) materials->get_to(input.materials);
  // A material that is null is one that the model doesn't have.
  if (const auto material = json.find("material"); material != json.end()) material->get_to(input.material.emplace());
  if (const auto weight = json.find("weight"); weight != json.end()) util::ReadJson(*weight, input.weight);
}

}  // namespace world
