/*
 * Describes the fields of materials as constexpr tables, one per struct, that pair a pointer to
 * member with a name, a range and a unit. Code can thus walk a material's inputs without naming
 * them. Texture inputs are entered through TextureField, and ForEachTexture picks them out of a
 * table again by the type of their member pointer. The order of entries is the order of the walk.
 */
#pragma once

#include <type_traits>

#include "world/Fields.h"
#include "world/materials/Material.h"
#include "world/scene/LightFields.h"

namespace world {

namespace detail {

inline constexpr cgmath::RgbColor<float> kWhite{1.0f, 1.0f, 1.0f};
// Shared by the PBR and glass tables, so that "ior" has the same bounds in both; their default of
// 1.5 lies inside.
inline constexpr Range kIorRange{1.0, 2.7};

// The type of the constant tells the two sorts of inputs apart: a float for a single value, as
// with "metallic", or an RgbColor for a colour, as with "specular_tint".
template <class M, class Constant>
constexpr Field<M> TextureField(util::UUID M::*member, std::string_view name, Constant constant) {
  return {member, name, {0, 1}, Unit::kNone, constant};
}

}  // namespace detail

// Holds only what every kind shares. The ids inside Material::data have tables of their own, so a
// walk over a Material meets colour and opacity and nothing else.
template <>
inline constexpr auto kFields<Material> = std::to_array<Field<Material>>({
    detail::TextureField(&Material::color_id, "color", cgmath::RgbColor<float>{0.8f, 0.8f, 0.8f}),
    detail::TextureField(&Material::opacity_id, "opacity", 1.0f),
});

// The id of the normal map isn't listed, so ForEachTexture doesn't reach it; code that needs every
// texture has to take it separately.
template <>
inline constexpr auto kFields<NormalMap> = std::to_array<Field<NormalMap>>({
    {&NormalMap::enabled, "normal_map"},
    {&NormalMap::strength, "normal_strength", {0, 5}},
});

// The temperature takes its range from the light's field, so a change there applies here too.
template <>
inline constexpr auto kFields<Emission> = std::to_array<Field<Emission>>({
    {&Emission::enabled, "emission"},
    {&Emission::two_sided, "emission_two_sided"},
    {&Emission::temperature_K, "emission_temperature", GetField(&Light::temperature).range, Unit::kKelvin},
    {&Emission::color, "emission_color"},
    {&Emission::power, "emission_power", {0, 1000}, Unit::kWatts},
});

// Scenes hold the textures in this order.
template <>
inline constexpr auto kFields<PBRMaterial> = std::to_array<Field<PBRMaterial>>({
    detail::TextureField(&PBRMaterial::metallic_id, "metallic", 0.0f),
    detail::TextureField(&PBRMaterial::roughness_id, "roughness", 0.5f),
    detail::TextureField(&PBRMaterial::specular_tint_id, "specular_tint", detail::kWhite),
    detail::TextureField(&PBRMaterial::anisotropic_id, "anisotropy", 0.0f),
    detail::TextureField(&PBRMaterial::sheen_id, "sheen", 0.0f),
    detail::TextureField(&PBRMaterial::sheen_tint_id, "sheen_tint", detail::kWhite),
    detail::TextureField(&PBRMaterial::sheen_roughness_id, "sheen_roughness", 0.5f),
    detail::TextureField(&PBRMaterial::clearcoat_id, "coating", 0.0f),
    detail::TextureField(&PBRMaterial::clearcoat_roughness_id, "coating_roughness", 0.0f),
    detail::TextureField(&PBRMaterial::transmission_id, "transmission", 0.0f),
    {&PBRMaterial::specular_ior, "ior", detail::kIorRange},
    {&PBRMaterial::aniso_rotation_degrees, "anisotropy_rotation", {0, 360}, Unit::kDegrees},
});

// Names repeat between kinds but their constants differ: "roughness" is 0 here, 0.01 for metal and
// 0.5 for PBR. A name is therefore only meaningful together with its table.
template <>
inline constexpr auto kFields<GlassMaterial> = std::to_array<Field<GlassMaterial>>({
    detail::TextureField(&GlassMaterial::roughness_id, "roughness", 0.0f),
    {&GlassMaterial::ior, "ior", detail::kIorRange},
    {&GlassMaterial::thin, "thin"},
    {&GlassMaterial::transparent_shadows, "transparent_shadows"},
});

// Agents set the index of refraction through the name of a metal.
template <>
inline constexpr auto kFields<MetalMaterial> = std::to_array<Field<MetalMaterial>>({
    detail::TextureField(&MetalMaterial::roughness_id, "roughness", 0.01f),
    detail::TextureField(&MetalMaterial::anisotropy_id, "anisotropy", 0.0f),
    {&MetalMaterial::tint, "metal_tint"},
    {&MetalMaterial::aniso_rotation_degrees, "anisotropy_rotation", {0, 360}, Unit::kDegrees},
});

// Water is clamped to its bounds, which are therefore those that a float can hold.
template <>
inline constexpr auto kFields<WaterMaterial> = std::to_array<Field<WaterMaterial>>({
    {&WaterMaterial::tint, "water_tint"},
    {&WaterMaterial::clarity_m, "clarity", {0.1f, 50}, Unit::kMetres},
    {&WaterMaterial::turbidity, "turbidity", {0, 1}},
    {&WaterMaterial::wave_size_m, "wave_size", {0.05f, 10}, Unit::kMetres},
    {&WaterMaterial::wave_strength, "wave_strength", {0, 1}},
    {&WaterMaterial::wave_detail, "wave_detail", {0, 1}},
    {&WaterMaterial::wave_direction_deg, "wave_direction", {0, 360}, Unit::kDegrees},
    {&WaterMaterial::surface_roughness, "surface_roughness", {0, 0.3f}},
    {&WaterMaterial::reflection, "reflection", {0, 1}},
});

// Calls a function with each texture of a material or of its kind, in the order of its table.
template <class M, class Function>
void ForEachTexture(M& material, Function function) {
  using Owner = std::remove_const_t<M>;
  // The tables are specialized for the plain types, so the const of M has to go before the lookup.
  // The material itself keeps it: a const one hands out const ids, another lets the function
  // replace them.
  for (const Field<Owner>& field : kFields<Owner>) {
    // For a number, flag or colour get_if yields null and the field is skipped. A PBRMaterial thus
    // gives ten calls out of twelve fields, and a WaterMaterial none. Ids of 0 are passed on as
    // well, so the function must expect them.
    if (const auto* texture = std::get_if<util::UUID Owner::*>(&field.member)) function(material.*(*texture), field);
  }
}

}  // namespace world
