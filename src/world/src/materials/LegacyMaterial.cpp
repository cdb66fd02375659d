/*
 * Turns older kinds of material into PBR materials, either for a world or within a JSON document.
 * `Convert` holds the rules for both ways. They differ in how a constant texture is made: as an
 * entity of the world at once, or as a JSON entity that joins the document after the walk.
 */
#include "world/materials/LegacyMaterial.h"

#include <spdlog/spdlog.h>

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "world/World.h"
#include "world/documents/Json.h"
#include "world/materials/Texture.h"

namespace world {

// The names by which `ReadLenient` finds the settings in a document.
constexpr auto JsonFields(const LegacyMaterialSettings&) {
  using util::JsonField;
  return std::tuple{
      JsonField{"roughness_id", &LegacyMaterialSettings::roughness_id},
      JsonField{"glossy_color_id", &LegacyMaterialSettings::glossy_color_id},
      JsonField{"ior", &LegacyMaterialSettings::ior},
  };
}

namespace {

// `create_constant` makes a single-value texture and returns its id.
template <class CreateConstant>
PBRMaterial Convert(LegacyMaterialType type, const LegacyMaterialSettings& settings, CreateConstant create_constant) {
  // Inputs that a kind doesn't set below keep the defaults of `PBRMaterial`.
  PBRMaterial pbr;
  switch (type) {
    case LegacyMaterialType::kCoated:
      // A fully rough base under a full clearcoat: the old roughness belongs to the coat, not to
      // the base.
      pbr.roughness_id = create_constant(1.0f);
      pbr.clearcoat_id = create_constant(1.0f);
      pbr.clearcoat_roughness_id = settings.roughness_id;
      break;
    case LegacyMaterialType::kDiffuse:
      pbr.roughness_id = create_constant(1.0f);
      break;
    case LegacyMaterialType::kMirror:
      pbr.metallic_id = create_constant(1.0f);
      pbr.roughness_id = create_constant(0.0f);
      break;
    case LegacyMaterialType::kPlastic:
      pbr.roughness_id = settings.roughness_id;
      pbr.specular_tint_id = settings.glossy_color_id;
      pbr.specular_ior = settings.ior;
      break;
  }
  return pbr;
}

// The kind of a material in a document; empty for the kinds that still exist.
std::optional<LegacyMaterialType> FindLegacyType(const nlohmann::json& entity) {
  const nlohmann::json* value = &entity;
  // Goes down to material.data.type and checks each level first, so an entity of another shape
  // gives nothing instead of an exception.
  for (const char* key : {"material", "data", "type"}) {
    if (!value->is_object() || !value->contains(key)) return std::nullopt;
    value = &(*value)[key];
  }
  // Null if the value isn't a string.
  const auto* name = value->get_ptr<const std::string*>();
  return name ? FindByName<LegacyMaterialType>(*name) : std::nullopt;
}

}  // namespace

PBRMaterial ConvertLegacyMaterial(LegacyMaterialType type, const LegacyMaterialSettings& settings, World& world) {
  return Convert(type, settings,
                 [&](float value) { return CreateFloatConstantTextureEntity(world, value).Get<util::UUID>(); });
}

int ConvertLegacyMaterials(nlohmann::json& document) {
  if (!document.is_object() || !document.contains("entities") || !document["entities"].is_array()) return 0;

  int count = 0;
  nlohmann::json& entities = document["entities"];
  // Kept apart until the loop is over, because adding to the array while it is walked could move
  // its elements and break the references to them.
  nlohmann::json textures = nlohmann::json::array();
  for (nlohmann::json& entity : entities) {
    const auto type = FindLegacyType(entity);
    if (!type) continue;

    nlohmann::json& material = entity["material"];
    LegacyMaterialSettings settings;
    // The settings lie beside the type, at material.data.data; without them the defaults hold.
    // `FindLegacyType` has made sure that material.data is an object.
    if (const auto data = material["data"].find("data"); data != material["data"].end()) {
      util::ReadLenient(*data, settings);
    }
    const PBRMaterial pbr = Convert(*type, settings, [&](float value) {
      const util::UUID id;
      textures.push_back({{"texture", Texture(FloatConstantTexture{value})}, {"uuid", id}});
      return id;
    });
    material["type"] = MaterialType::kPBR;
    // This overwrites the old type and settings, so it has to come after they are read. A coated
    // material also leaves two new textures, one for roughness and one for clearcoat.
    material["data"] = MaterialData(pbr);
    ++count;
  }
  for (nlohmann::json& texture : textures) entities.push_back(std::move(texture));

  if (count > 0) spdlog::info("Converted {} materials of a legacy type to PBR materials.", count);
  return count;
}

}  // namespace world
