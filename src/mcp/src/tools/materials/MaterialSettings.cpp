#include "tools/materials/MaterialSettings.h"

#include <algorithm>
#include <type_traits>

#include "tools/Schema.h"
#include "world/materials/MaterialFields.h"
#include "world/scene/LightFields.h"

namespace mcp {
namespace {

using world::Emission;
using world::GlassMaterial;
using world::Material;
using world::MaterialType;
using world::MetalMaterial;
using world::PBRMaterial;
using world::WaterMaterial;
using enum MaterialType;

template <class M>
json MakeSchema(const world::TextureField<M>& field, std::string_view description) {
  return field.IsColor() ? MakeColorSchema(description) : MakeNumberSchema({0, 1}, description);
}
template <class M>
json MakeSchema(const world::FloatField<M>& field, std::string_view description) {
  return MakeNumberSchema({field.minimum, field.maximum}, description);
}
template <class M>
json MakeSchema(const world::IntField<M>& field, std::string_view description) {
  return MakeIntegerSchema({static_cast<double>(field.minimum), static_cast<double>(field.maximum)}, description);
}
template <class M>
json MakeSchema(const world::BoolField<M>&, std::string_view description) {
  return MakeBooleanSchema(description);
}
template <class M>
json MakeSchema(const world::ColorField<M>&, std::string_view description) {
  return MakeColorSchema(description);
}

template <class M>
SettingPlace Locate(const world::TextureField<M>& field, M& kind) {
  return TextureSlot{&(kind.*field.member), field.IsColor()};
}
template <class Field, class M>
SettingPlace Locate(const Field& field, M& kind) {
  return &(kind.*field.member);
}

// The setting of a member of one type's data, as the world's table of that type describes it.
template <class M, class T>
MaterialSetting OfType(std::string_view key, T M::*member) {
  MaterialSetting setting{key, {static_cast<MaterialType>(world::MaterialData(M{}).index())}};
  for (const auto& row : world::GetMaterialFields(M{})) {
    const auto take = [&](const auto& field) {
      if constexpr (std::is_same_v<decltype(field.member), T M::*>) {
        if (field.member != member) return;
        setting.schema = MakeSchema(field, row.description);
        setting.locate = [field](Material& material) { return Locate(field, std::get<M>(material.data)); };
      }
    };
    std::visit(take, row.value);
  }
  return setting;
}

// A setting that several types have, each in a member of its own.
template <class... Members>
MaterialSetting OfTypes(std::string_view key, Members... members) {
  const std::vector<MaterialSetting> of_each = {OfType(key, members)...};
  MaterialSetting setting{key, {}, of_each.front().schema};
  for (const MaterialSetting& of_one : of_each) setting.types.push_back(of_one.types.front());
  setting.locate = [of_each](Material& material) {
    return std::ranges::find_if(of_each, [&](const auto& of_one) { return of_one.AppliesTo(material.type); })
        ->locate(material);
  };
  return setting;
}

template <class T>
MaterialSetting OfEmission(std::string_view key, T Emission::*member, json schema) {
  return {key, {kPBR, kGlass, kMetal, kWater}, std::move(schema), [member](Material& material) -> SettingPlace {
            return &(material.emission.*member);
          }};
}

}  // namespace

bool MaterialSetting::AppliesTo(MaterialType type) const { return std::ranges::find(types, type) != types.end(); }

const std::vector<MaterialSetting>& GetMaterialSettings() {
  static const std::vector<MaterialSetting> kSettings = {
      {"color",
       {kGlass, kPBR},
       MakeColorSchema("The base color, in linear RGB."),
       [](Material& material) {
         return TextureSlot{&material.color_id, true};
       }},
      {"opacity",
       {kGlass, kMetal, kPBR},
       MakeNumberSchema({0, 1}, "1 is opaque, 0 fully transparent, like a cutout."),
       [](Material& material) {
         return TextureSlot{&material.opacity_id, false};
       }},
      OfType("metallic", &PBRMaterial::metallic_id),
      OfTypes("roughness", &GlassMaterial::roughness_id, &MetalMaterial::roughness_id, &PBRMaterial::roughness_id),
      OfTypes("ior", &GlassMaterial::ior, &PBRMaterial::specular_ior),
      OfType("transmission", &PBRMaterial::transmission_id),
      OfType("sheen", &PBRMaterial::sheen_id),
      OfType("sheen_tint", &PBRMaterial::sheen_tint_id),
      OfType("sheen_roughness", &PBRMaterial::sheen_roughness_id),
      OfType("coating", &PBRMaterial::clearcoat_id),
      OfType("coating_roughness", &PBRMaterial::clearcoat_roughness_id),
      OfType("specular_tint", &PBRMaterial::specular_tint_id),
      OfTypes("anisotropy", &MetalMaterial::anisotropy_id, &PBRMaterial::anisotropic_id),
      OfTypes("anisotropy_rotation", &MetalMaterial::aniso_rotation_degrees, &PBRMaterial::aniso_rotation_degrees),
      OfType("metal_tint", &MetalMaterial::tint),
      OfType("thin", &GlassMaterial::thin),
      OfType("transparent_shadows", &GlassMaterial::transparent_shadows),
      OfType("water_tint", &WaterMaterial::tint),
      OfType("clarity", &WaterMaterial::clarity_m),
      OfType("turbidity", &WaterMaterial::turbidity),
      OfType("wave_size", &WaterMaterial::wave_size_m),
      OfType("wave_strength", &WaterMaterial::wave_strength),
      OfType("wave_detail", &WaterMaterial::wave_detail),
      OfType("wave_direction", &WaterMaterial::wave_direction_deg),
      OfType("surface_roughness", &WaterMaterial::surface_roughness),
      OfType("reflection", &WaterMaterial::reflection),
      OfEmission("emission", &Emission::enabled,
                 MakeBooleanSchema("Makes the material glow and light the scene, like a lamp or a screen.")),
      OfEmission("emission_color", &Emission::color,
                 MakeColorSchema("The color of the light, used when emission_mode is Color.")),
      OfEmission("emission_temperature", &Emission::temperature_K,
                 MakeNumberSchema(world::GetField(&world::Light::temperature).range,
                                  "The color of the light in Kelvin, used when emission_mode is Temperature: 2700 is a "
                                  "warm bulb, 5600 daylight.")),
      OfEmission("emission_power", &Emission::power,
                 MakeNumberSchema(world::kEmissionPowerRange, "The power of the light in Watt.")),
      OfEmission("emission_two_sided", &Emission::two_sided,
                 MakeBooleanSchema("Emits light from both sides of the faces.")),
  };
  return kSettings;
}

}  // namespace mcp
