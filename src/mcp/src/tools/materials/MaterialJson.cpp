/*
 * Finds the material that a call names and writes materials and their textures as JSON.
 * MaterialToJson starts from the summary and adds the settings that ForEachSetting visits, then
 * the preset, the texture placement and the normal map. Fields that hold the id of a texture go
 * through TextureToJson, so a constant shows as its plain value and other textures as a
 * description.
 */
#include "tools/materials/MaterialJson.h"

#include "tools/Entities.h"
#include "tools/Presets.h"
#include "tools/Schema.h"
#include "tools/Values.h"
#include "tools/materials/MaterialSettings.h"
#include "tools/materials/TexturePlacement.h"
#include "world/images/ImageData.h"
#include "world/materials/TextureInputs.h"

namespace mcp {
namespace {

// Each kind of material has its own key for the preset. Glass matches no branch and gets none.
void WritePreset(const world::World& world, const world::MaterialData& data, json& answer) {
  if (const auto* pbr = std::get_if<world::PBRMaterial>(&data)) {
    answer["finish"] = kFinishPresets.GetName(world::StandardPresets::Resolve(world, *pbr));
  } else if (const auto* metal = std::get_if<world::MetalMaterial>(&data)) {
    answer["metal"] = kMetalPresets.GetName(world::MetalPresets::Resolve(*metal));
  } else if (const auto* water = std::get_if<world::WaterMaterial>(&data)) {
    answer["water_preset"] = kWaterPresets.GetName(world::WaterPresets::Resolve(*water));
  }
}

}  // namespace

json DescribeMaterialArgument() {
  return {"material", MakeStringSchema("The id of the material from get_scene, or its name.")};
}

world::Entity FindMaterial(world::World& world, const json& arguments) {
  const std::string key = arguments["material"];
  std::vector<util::UUID> named;
  for (const auto id : world.view<world::Material>()) {
    const world::Entity material = world.GetEntity(id);
    // An id wins at once, even if materials of that name were already collected. Names are only
    // judged after the whole loop, since a second match makes them ambiguous.
    if (GetId(material) == key) return material;
    if (GetEntityName(material) == key) named.push_back(material.Get<util::UUID>());
  }
  if (named.empty()) Fail("There's no material with the id or name '{}', get_scene lists them.", key);
  // With two materials named 'Oak', the message gives both ids, so the next call can pick one.
  if (named.size() > 1) {
    Fail("There are {} materials named '{}', use the id of one: {}.", named.size(), key, fmt::join(named, ", "));
  }
  return *world.GetByUUID(named.front());
}

json SummarizeMaterial(world::ConstEntity material) {
  return {{"id", GetId(material)},
          {"name", GetEntityName(material)},
          {"type", GetName(material.Get<world::Material>().type)}};
}

json MaterialToJson(const world::World& world, world::ConstEntity entity) {
  const auto& material = entity.Get<world::Material>();
  json answer = SummarizeMaterial(entity);
  ForEachSetting(material, [&]<class T>(const auto& field, const T& value) {
    // Decided at compile time by the field's type: a UUID refers to a texture, anything else is a
    // plain value.
    if constexpr (std::is_same_v<T, util::UUID>) {
      answer[field.name] = TextureToJson(world, value);
    } else {
      answer[field.name] = WriteValue(value);
    }
  });
  answer["emission_mode"] = material.emission.mode;
  WritePreset(world, material.data, answer);
  WriteTexturePlacement(world, material, answer);

  // The normal map's fields and format are left out unless an image is set for it.
  if (IsImageTexture(world, material.normal_map.normal_id)) {
    WriteFields(material.normal_map, answer);
    answer["normal_format"] = material.normal_map.type;
  }
  return answer;
}

json TextureToJson(const world::World& world, util::UUID id) {
  const auto* texture = world::FindComponent<world::Texture>(world, id);
  // Tested first, as the lines below read the texture's data. A material can refer to a texture
  // that no longer exists.
  if (!texture) return nullptr;
  if (const auto* color = std::get_if<world::ConstantTexture>(&texture->data)) return ToJson(color->rgb);
  if (const auto* number = std::get_if<world::FloatConstantTexture>(&texture->data)) return Round(number->value);

  json answer = {{"texture", texture->type}};
  if (IsImageTexture(world, id)) {
    const auto* image = world::FindComponent<world::ImageData>(world, world::GetTextureInputs(*texture).image_id);
    // If the image data can't be found, the key stays in the answer with an empty file name.
    answer["image"] = image ? image->GetCacheKey().GetFileName().ToString() : "";
  }
  return answer;
}

}  // namespace mcp
