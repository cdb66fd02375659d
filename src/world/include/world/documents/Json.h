/*
 * Gives the components of a scene their form in JSON, so that nlohmann's assignment and get work
 * on them. For a plain struct, a JsonFields overload pairs string keys with pointers to members,
 * and the templates further down hand that table to util for writing or reading. Types that need
 * more have functions of their own, which overload resolution prefers because they are not
 * templates. The conversions are found through the namespace of their argument, so they have to
 * stand in a namespace that belongs to the type. A table must be declared before its type is first
 * converted, because that is when the constraint on the templates is checked.
 */
#pragma once

#include <concepts>
#include <nlohmann/json.hpp>
#include <tuple>

#include "cgmath/Json.h"
#include "util/JsonFields.h"
#include "world/EntityName.h"
#include "world/images/ImageData.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"
#include "world/rendering/PostProcessing.h"
#include "world/rendering/RenderMethod.h"
#include "world/scatter/Scatter.h"
#include "world/scene/Camera.h"
#include "world/scene/Environment.h"
#include "world/scene/Light.h"
#include "world/scene/Mesh.h"
#include "world/scene/Object.h"
#include "world/scene/Transform.h"
#include "world/sketchup/SketchUpIds.h"
#include "world/sketchup/SketchUpLights.h"
#include "world/sketchup/SketchUpPictures.h"

// The components in JSON: `json = camera` and `json.get<Camera>()`. Saved scenes rely on every key. A member without a
// key keeps its default when it is read; what a value of the wrong kind means depends on the component.
namespace world {

// ---- Members and their keys, in the order in which they are read.

constexpr auto JsonFields(const EntityName&) { return std::tuple{util::JsonField{"name", &EntityName::name}}; }

// One table for both transforms, as their members have the same names. The constraint is
// essential: an open template would match any type without a table of its own, and deducing its
// return type would then fail to compile instead of just leaving that type out.
template <class T>
requires(std::same_as<T, Transform2D> || std::same_as<T, Transform3D>) constexpr auto JsonFields(const T&) {
  // The keys are the same for two and three dimensions, so they do not tell which of the two was
  // written. The reader has to know the type it wants.
  return std::tuple{util::JsonField{"translation", &T::translation}, util::JsonField{"rotation", &T::rotation},
                    util::JsonField{"scale", &T::scale}};
}

// The argument only selects the overload; its value is never read. To store a further member, add
// a line to the table: scenes saved before that lack the key and give the member's default. For
// example, an object with nothing but ortho_height sets that one member and leaves the others as a
// new Camera has them.
constexpr auto JsonFields(const Camera&) {
  using util::JsonField;
  // Each field carries its own type of pointer to member, so the fields go into a tuple and not
  // into an array. The key is a separate string: a member can be renamed in C++ without a change
  // to saved scenes, as long as the string stays.
  return std::tuple{
      JsonField{"projection_type", &Camera::projection_type},
      JsonField{"ortho_height", &Camera::ortho_height},
      JsonField{"ortho_override_height", &Camera::ortho_override_height},
      JsonField{"perspective_horizontal_fov_deg", &Camera::perspective_horizontal_fov_deg},
      JsonField{"perspective_override_fov", &Camera::perspective_override_fov},
      JsonField{"perspective_enable_dof", &Camera::perspective_enable_dof},
      JsonField{"perspective_lens_radius", &Camera::perspective_lens_radius},
      JsonField{"perspective_focal_distance", &Camera::perspective_focal_distance},
      JsonField{"perspective_auto_focus", &Camera::perspective_auto_focus},
      JsonField{"near_clip_depth", &Camera::near_clip_depth},
      JsonField{"resolution", &Camera::resolution},
      JsonField{"pixel_filter_type", &Camera::pixel_filter_type},
      JsonField{"pixel_filter_size", &Camera::pixel_filter_size},
      JsonField{"look_at", &Camera::look_at},
  };
}

// Read leniently: null, a number or a list in place of the object gives the default render
// settings and no error.
constexpr auto JsonFields(const RenderMethodData&) {
  using util::JsonField;
  return std::tuple{
      JsonField{"method", &RenderMethodData::method},
      JsonField{"samples_per_pixel", &RenderMethodData::samples_per_pixel},
      JsonField{"ao_distance", &RenderMethodData::ao_distance},
      JsonField{"gi_max_diffuse_depth", &RenderMethodData::gi_max_diffuse_depth},
      JsonField{"gi_max_glossy_depth", &RenderMethodData::gi_max_glossy_depth},
      JsonField{"gi_max_transmission_depth", &RenderMethodData::gi_max_transmission_depth},
      JsonField{"highlight_clamp", &RenderMethodData::highlight_clamp},
      JsonField{"max_transparent_depth", &RenderMethodData::max_transparent_depth},
  };
}

// The key of the switch is "enable" here but "enabled" in AutoExposureData. Saved scenes hold both
// spellings, so they must not be made alike.
constexpr auto JsonFields(const BloomGlareData&) {
  using util::JsonField;
  return std::tuple{
      JsonField{"enable", &BloomGlareData::enable},
      JsonField{"bloom_power", &BloomGlareData::bloom_power},
      JsonField{"glare_power", &BloomGlareData::glare_power},
      JsonField{"glare_ray_count", &BloomGlareData::glare_ray_count},
      JsonField{"glare_angle", &BloomGlareData::glare_angle},
      JsonField{"glare_blur", &BloomGlareData::glare_blur},
  };
}

// The switch is called "enabled" here, unlike the one of bloom and glare.
constexpr auto JsonFields(const AutoExposureData&) {
  return std::tuple{util::JsonField{"enabled", &AutoExposureData::enabled},
                    util::JsonField{"compensation", &AutoExposureData::compensation}};
}

// Reading takes null for the default colour and power, while any other value that is no object is
// an error.
constexpr auto JsonFields(const ColorEnvironment&) {
  return std::tuple{util::JsonField{"rgb", &ColorEnvironment::rgb}, util::JsonField{"power", &ColorEnvironment::power}};
}

// The transform is an object of its own inside this one, and both follow the strict rule: only
// null stands for the default.
constexpr auto JsonFields(const TextureEnvironment&) {
  using util::JsonField;
  return std::tuple{
      JsonField{"image_id", &TextureEnvironment::image_id},
      JsonField{"color_space", &TextureEnvironment::color_space},
      JsonField{"transform", &TextureEnvironment::transform},
      JsonField{"power", &TextureEnvironment::power},
  };
}

// This table serves writing through the general template. Reading goes to the separate from_json
// for NishitaSky declared below, so a change to the keys here has to be checked against that
// function, too.
constexpr auto JsonFields(const NishitaSky&) {
  using util::JsonField;
  return std::tuple{
      JsonField{"ground_albedo", &NishitaSky::ground_albedo},
      JsonField{"ground", &NishitaSky::ground},
      JsonField{"sun_disk", &NishitaSky::sun_disk},
      JsonField{"sun_size_degrees", &NishitaSky::sun_size_degrees},
      JsonField{"sun_intensity", &NishitaSky::sun_intensity},
      JsonField{"sun_elevation_degrees", &NishitaSky::sun_elevation_degrees},
      JsonField{"sun_rotation_degrees", &NishitaSky::sun_rotation_degrees},
      JsonField{"altitude", &NishitaSky::altitude},
      JsonField{"air_density", &NishitaSky::air_density},
      JsonField{"dust_density", &NishitaSky::dust_density},
      JsonField{"ozone_density", &NishitaSky::ozone_density},
      JsonField{"power", &NishitaSky::power},
  };
}

// Belongs to the strictly read types, as do the directional and the point light. The spot light
// does not, because it has a reader of its own.
constexpr auto JsonFields(const AreaLight&) {
  using util::JsonField;
  return std::tuple{
      JsonField{"shape", &AreaLight::shape},
      JsonField{"intensity", &AreaLight::intensity},
      JsonField{"spread_degrees", &AreaLight::spread_degrees},
      JsonField{"normalize", &AreaLight::normalize},
      JsonField{"size", &AreaLight::size},
  };
}

// The key is "angle_degrees" here and "cone_angle_degrees" in the spot light; the two are not
// interchangeable.
constexpr auto JsonFields(const DirectionalLight&) {
  return std::tuple{util::JsonField{"intensity", &DirectionalLight::intensity},
                    util::JsonField{"angle_degrees", &DirectionalLight::angle_degrees}};
}

// For example, an object that holds only "radius" leaves the intensity at its default, null leaves
// both at their defaults, and the number 5 in place of the object is an error.
constexpr auto JsonFields(const PointLight&) {
  return std::tuple{util::JsonField{"intensity", &PointLight::intensity},
                    util::JsonField{"radius", &PointLight::radius}};
}

// Used by the general template for writing. Reading a spot light goes to its own from_json below,
// which is the place to look when a key is added or changed here.
constexpr auto JsonFields(const SpotLight&) {
  using util::JsonField;
  return std::tuple{
      JsonField{"intensity", &SpotLight::intensity},
      JsonField{"radius", &SpotLight::radius},
      JsonField{"cone_angle_degrees", &SpotLight::cone_angle_degrees},
      JsonField{"falloff", &SpotLight::falloff},
      JsonField{"distribution", &SpotLight::distribution},
      JsonField{"ies_profile", &SpotLight::ies_profile},
      JsonField{"ies_strength", &SpotLight::ies_strength},
  };
}

// Not among the strictly read types, so a value that is no object gives an empty-handed default
// profile and not an error.
constexpr auto JsonFields(const IesProfile&) {
  using util::JsonField;
  return std::tuple{
      JsonField{"display_name", &IesProfile::display_name},
      JsonField{"content", &IesProfile::content},
      JsonField{"builtin_id", &IesProfile::builtin_id},
  };
}

// The type comes before the data, and the fields are read in this order. Keep the two in this
// order when the table is rearranged.
constexpr auto JsonFields(const Light&) {
  using util::JsonField;
  // The data has no table. It is converted by the pair of functions for decltype(Light::data)
  // below, while the other members here need nothing but their keys.
  return std::tuple{
      JsonField{"type", &Light::type},   JsonField{"data", &Light::data},
      JsonField{"name", &Light::name},   JsonField{"enabled", &Light::enabled},
      JsonField{"mode", &Light::mode},   JsonField{"temperature", &Light::temperature},
      JsonField{"color", &Light::color},
  };
}

// Read leniently, unlike the area, directional and point lights: anything but an object gives a
// default HostLight.
constexpr auto JsonFields(const HostLight&) {
  return std::tuple{util::JsonField{"type", &HostLight::type}, util::JsonField{"name", &HostLight::name},
                    util::JsonField{"to_world", &HostLight::to_world}};
}

// The colour is under "rgb", as in ColorEnvironment, whereas lights and emission use "color".
constexpr auto JsonFields(const ConstantTexture&) { return std::tuple{util::JsonField{"rgb", &ConstantTexture::rgb}}; }

// The float counterpart of the constant colour has the key "value" and not "rgb", so one cannot be
// read as the other: the key would be missing and the default would stay.
constexpr auto JsonFields(const FloatConstantTexture&) {
  return std::tuple{util::JsonField{"value", &FloatConstantTexture::value}};
}

// One table for the colour and the float variant. Template deduction takes kFloat from the
// argument, so both variants get the same keys, and these keys alone do not say which variant was
// stored.
template <bool kFloat>
constexpr auto JsonFields(const BaseCheckersTexture<kFloat>&) {
  using Checkers = BaseCheckersTexture<kFloat>;
  return std::tuple{util::JsonField{"odd_texture_id", &Checkers::odd_texture_id},
                    util::JsonField{"even_texture_id", &Checkers::even_texture_id},
                    util::JsonField{"uv_transform", &Checkers::uv_transform}};
}

// Shares its table between both variants, as the checkers do. The transform has the key
// "uvw_transform" here and "uv_transform" there.
template <bool kFloat>
constexpr auto JsonFields(const BaseNoiseTexture<kFloat>&) {
  using util::JsonField;
  using Noise = BaseNoiseTexture<kFloat>;
  return std::tuple{
      JsonField{"texture_a_id", &Noise::texture_a_id},   JsonField{"texture_b_id", &Noise::texture_b_id},
      JsonField{"frequency", &Noise::frequency},         JsonField{"roughness", &Noise::roughness},
      JsonField{"uvw_transform", &Noise::uvw_transform},
  };
}

// The two ends of the blend have the same keys as those of the noise texture, but there is no
// transform here.
template <bool kFloat>
constexpr auto JsonFields(const BaseMixTexture<kFloat>&) {
  using Mix = BaseMixTexture<kFloat>;
  return std::tuple{util::JsonField{"texture_a_id", &Mix::texture_a_id},
                    util::JsonField{"texture_b_id", &Mix::texture_b_id},
                    util::JsonField{"blend_amount", &Mix::blend_amount}};
}

// Read strictly, like the ColorizeParams that contain it: null gives the default shift, and
// another value that is no object is an error.
constexpr auto JsonFields(const ColorizeHlsDelta&) {
  return std::tuple{util::JsonField{"hue", &ColorizeHlsDelta::hue},
                    util::JsonField{"saturation", &ColorizeHlsDelta::saturation},
                    util::JsonField{"lightness", &ColorizeHlsDelta::lightness}};
}

// Both the shift and the colour are stored whatever the mode is, so switching the mode after
// loading finds the other setting as it was.
constexpr auto JsonFields(const ColorizeParams&) {
  return std::tuple{util::JsonField{"mode", &ColorizeParams::mode},
                    util::JsonField{"hls_delta", &ColorizeParams::hls_delta},
                    util::JsonField{"color", &ColorizeParams::color}};
}

// Strict when read, while BoxMapping next to it is lenient: the number 5 is an error here and
// gives a default mapping there.
constexpr auto JsonFields(const UvMapping&) { return std::tuple{util::JsonField{"transform", &UvMapping::transform}}; }

// Not listed in NullMeansDefault, so anything that is no object is taken for the default mapping.
constexpr auto JsonFields(const BoxMapping&) {
  return std::tuple{util::JsonField{"blend", &BoxMapping::blend}, util::JsonField{"transform", &BoxMapping::transform}};
}

// The settings are stored even when "enabled" is false, so that a map which is switched off keeps
// its strength and its channel options.
constexpr auto JsonFields(const NormalMap&) {
  using util::JsonField;
  return std::tuple{
      JsonField{"enabled", &NormalMap::enabled},
      JsonField{"strength", &NormalMap::strength},
      JsonField{"flip_red", &NormalMap::flip_red},
      JsonField{"type", &NormalMap::type},
      JsonField{"swap_red_and_green", &NormalMap::swap_red_and_green},
      JsonField{"normal_id", &NormalMap::normal_id},
  };
}

// Only writing uses the general template with this table. Emission has a from_json of its own
// below, and a new key has to be checked there as well.
constexpr auto JsonFields(const Emission&) {
  using util::JsonField;
  return std::tuple{
      JsonField{"enabled", &Emission::enabled},
      JsonField{"fake_emission", &Emission::fake_emission},
      JsonField{"two_sided", &Emission::two_sided},
      JsonField{"mode", &Emission::mode},
      JsonField{"temperature_K", &Emission::temperature_K},
      JsonField{"color", &Emission::color},
      JsonField{"power", &Emission::power},
  };
}

// Read leniently, as are the metal, PBR and water materials: a value that is no object gives the
// default material of that kind.
constexpr auto JsonFields(const GlassMaterial&) {
  using util::JsonField;
  return std::tuple{
      JsonField{"ior", &GlassMaterial::ior},
      JsonField{"roughness_id", &GlassMaterial::roughness_id},
      JsonField{"thin", &GlassMaterial::thin},
      JsonField{"transparent_shadows", &GlassMaterial::transparent_shadows},
  };
}

// The key is "anisotropy_id" here but "anisotropic_id" in PBRMaterial. The rotation has the same
// key in both.
constexpr auto JsonFields(const MetalMaterial&) {
  using util::JsonField;
  return std::tuple{
      JsonField{"metallic_ior", &MetalMaterial::metallic_ior},
      JsonField{"absorption_coefficient", &MetalMaterial::absorption_coefficient},
      JsonField{"tint", &MetalMaterial::tint},
      JsonField{"roughness_id", &MetalMaterial::roughness_id},
      JsonField{"anisotropy_id", &MetalMaterial::anisotropy_id},
      JsonField{"aniso_rotation_degrees", &MetalMaterial::aniso_rotation_degrees},
  };
}

// Most keys end in "_id", but "specular_ior" and "aniso_rotation_degrees" do not. The suffix is
// part of the stored key and cannot be dropped or added without losing the value from saved
// scenes.
constexpr auto JsonFields(const PBRMaterial&) {
  using util::JsonField;
  return std::tuple{
      JsonField{"metallic_id", &PBRMaterial::metallic_id},
      JsonField{"roughness_id", &PBRMaterial::roughness_id},
      JsonField{"specular_tint_id", &PBRMaterial::specular_tint_id},
      JsonField{"specular_ior", &PBRMaterial::specular_ior},
      JsonField{"anisotropic_id", &PBRMaterial::anisotropic_id},
      JsonField{"aniso_rotation_degrees", &PBRMaterial::aniso_rotation_degrees},
      JsonField{"sheen_id", &PBRMaterial::sheen_id},
      JsonField{"sheen_tint_id", &PBRMaterial::sheen_tint_id},
      JsonField{"sheen_roughness_id", &PBRMaterial::sheen_roughness_id},
      JsonField{"clearcoat_id", &PBRMaterial::clearcoat_id},
      JsonField{"clearcoat_roughness_id", &PBRMaterial::clearcoat_roughness_id},
      JsonField{"transmission_id", &PBRMaterial::transmission_id},
  };
}

// Units are part of some keys. The direction ends in "_deg" here, where lights and scatter write
// "_degrees", and a key with the other ending would be taken for a missing one.
constexpr auto JsonFields(const WaterMaterial&) {
  using util::JsonField;
  return std::tuple{
      JsonField{"tint", &WaterMaterial::tint},
      JsonField{"clarity_m", &WaterMaterial::clarity_m},
      JsonField{"turbidity", &WaterMaterial::turbidity},
      JsonField{"wave_size_m", &WaterMaterial::wave_size_m},
      JsonField{"wave_strength", &WaterMaterial::wave_strength},
      JsonField{"wave_detail", &WaterMaterial::wave_detail},
      JsonField{"wave_direction_deg", &WaterMaterial::wave_direction_deg},
      JsonField{"surface_roughness", &WaterMaterial::surface_roughness},
      JsonField{"reflection", &WaterMaterial::reflection},
  };
}

// As with Light, the type is read before the data, and the data goes through functions of its own,
// those for MaterialData below.
constexpr auto JsonFields(const Material&) {
  using util::JsonField;
  return std::tuple{
      JsonField{"type", &Material::type},
      JsonField{"data", &Material::data},
      JsonField{"color_id", &Material::color_id},
      JsonField{"opacity_id", &Material::opacity_id},
      JsonField{"normal_map", &Material::normal_map},
      JsonField{"emission", &Material::emission},
  };
}

// What the render's environment takes from the host's.
constexpr auto JsonFields(const FollowedSketchUpEnvironment&) {
  using util::JsonField;
  using Followed = FollowedSketchUpEnvironment;
  // Read leniently, so a scene with null in this place gets a default value and still loads.
  return std::tuple{
      JsonField{"image_path", &Followed::image_path},
      JsonField{"rotation", &Followed::rotation},
      JsonField{"skydome_exposure", &Followed::skydome_exposure},
      JsonField{"linked_sun", &Followed::linked_sun},
      JsonField{"sun_direction", &Followed::sun_direction},
  };
}

// The list is wrapped in an object under "paths". A bare list would not be an object and would be
// read as the default, without an error.
constexpr auto JsonFields(const SketchUpPictures&) {
  return std::tuple{util::JsonField{"paths", &SketchUpPictures::paths}};
}

// Holds a type beside the id and the name; the reference to a material below has no type.
constexpr auto JsonFields(const ScatterRef&) {
  return std::tuple{util::JsonField{"type", &ScatterRef::type},
                    util::JsonField{"persistent_id", &ScatterRef::persistent_id},
                    util::JsonField{"name", &ScatterRef::name}};
}

constexpr auto JsonFields(const ScatterMaterialRef&) {
  return std::tuple{util::JsonField{"persistent_id", &ScatterMaterialRef::persistent_id},
                    util::JsonField{"name", &ScatterMaterialRef::name}};
}

// The inputs are converted by the separate pair of functions for ScatterInput, which has no table
// here.
constexpr auto JsonFields(const Scatter&) {
  using util::JsonField;
  return std::tuple{
      JsonField{"enabled", &Scatter::enabled},
      JsonField{"mode", &Scatter::mode},
      JsonField{"seed", &Scatter::seed},
      JsonField{"density", &Scatter::density},
      JsonField{"max_instances", &Scatter::max_instances},
      JsonField{"inputs", &Scatter::inputs},
      JsonField{"scale_min", &Scatter::scale_min},
      JsonField{"scale_max", &Scatter::scale_max},
      JsonField{"rotation_max_degrees", &Scatter::rotation_max_degrees},
      JsonField{"align_to_normal", &Scatter::align_to_normal},
      JsonField{"offset", &Scatter::offset},
      JsonField{"swap_y_and_z", &Scatter::swap_y_and_z},
  };
}

// Read strictly. Geometry of the wrong kind, such as a string, is therefore reported as an error
// and does not quietly turn into a default mesh.
constexpr auto JsonFields(const TriangleMesh&) {
  using util::JsonField;
  return std::tuple{
      JsonField{"vertex", &TriangleMesh::vertex},
      JsonField{"index", &TriangleMesh::index},
      JsonField{"normal", &TriangleMesh::normal},
      JsonField{"texture_coord", &TriangleMesh::texture_coord},
      JsonField{"triangle_material", &TriangleMesh::triangle_material},
  };
}

// The world transform and the local one are both stored, so neither has to be worked out from the
// other on reading.
constexpr auto JsonFields(const Object&) {
  using util::JsonField;
  return std::tuple{
      JsonField{"mesh_id", &Object::mesh_id},
      JsonField{"object_to_world", &Object::object_to_world},
      JsonField{"local", &Object::local},
      JsonField{"visible", &Object::visible},
  };
}

// ---- How they are read and written. Most take anything but an object for a default value.

// These take only null for that; anything else that is no object is an error.
template <class T>
concept NullMeansDefault = util::HasJsonFields<T> &&
    (std::same_as<T, Transform2D> || std::same_as<T, Transform3D> || std::same_as<T, ColorEnvironment> ||
     std::same_as<T, TextureEnvironment> || std::same_as<T, AreaLight> || std::same_as<T, DirectionalLight> ||
     std::same_as<T, PointLight> || std::same_as<T, ConstantTexture> || std::same_as<T, FloatConstantTexture> ||
     std::same_as<T, ColorizeHlsDelta> || std::same_as<T, ColorizeParams> || std::same_as<T, UvMapping> ||
     std::same_as<T, TriangleMesh> || std::same_as<T, Object>);

// Covers every type with a table unless a function that is no template takes the same type. The
// order of the table does not show in the result, because nlohmann::json sorts the keys of an
// object: a PointLight and an AutoExposureData come out alphabetically.
template <util::HasJsonFields T>
void to_json(nlohmann::json& json, const T& value) {
  json = util::WriteJson(value);
}

// The fallback for reading. RenderMethodData from the number 5 ends here and becomes the default,
// as it is not in NullMeansDefault.
template <util::HasJsonFields T>
void from_json(const nlohmann::json& json, T& value) {
  util::ReadLenient(json, value);
}

// Chosen over the lenient reader because NullMeansDefault includes HasJsonFields and adds to it,
// which makes it the more constrained of the two. If the concept did not build on HasJsonFields,
// the call would be ambiguous. PointLight from the number 5 ends here and is an error, from null
// it is the default.
template <NullMeansDefault T>
void from_json(const nlohmann::json& json, T& value) {
  util::ReadOrDefault(json, value);
}

// ---- Components with forms or older forms of their own.

void to_json(nlohmann::json& json, const EnvironmentData& environment);
// EnvironmentData has no table, so the templates do not apply to it and both directions are
// declared.
void from_json(const nlohmann::json& json, EnvironmentData& environment);
// Has to be visible wherever a sky is read. Without this declaration the lenient template would be
// picked silently, with no error from the compiler.
void from_json(const nlohmann::json& json, NishitaSky& sky);

// The type is named through the member, so these declarations follow when Light::data changes its
// type.
void to_json(nlohmann::json& json, const decltype(Light::data)& light);
void from_json(const nlohmann::json& json, decltype(Light::data)& light);
// Reading only: writing a spot light stays with the template and the table above.
void from_json(const nlohmann::json& json, SpotLight& light);

// Both directions are its own, since ImageData has no table.
void to_json(nlohmann::json& json, const ImageData& image);
void from_json(const nlohmann::json& json, ImageData& image);

// Texture and TextureData each have a pair, and neither has a table.
void to_json(nlohmann::json& json, const Texture& texture);
void from_json(const nlohmann::json& json, Texture& texture);
void to_json(nlohmann::json& json, const TextureData& texture);
void from_json(const nlohmann::json& json, TextureData& texture);
// Image textures are declared one by one for colour and float, where checkers, noise and mix
// textures share a table by template.
void to_json(nlohmann::json& json, const ImageTexture& texture);
void from_json(const nlohmann::json& json, ImageTexture& texture);
void to_json(nlohmann::json& json, const FloatImageTexture& texture);
void from_json(const nlohmann::json& json, FloatImageTexture& texture);

void to_json(nlohmann::json& json, const MaterialData& material);
void from_json(const nlohmann::json& json, MaterialData& material);
// Replaces the lenient template for Emission, as the readers of NishitaSky and SpotLight do for
// theirs.
void from_json(const nlohmann::json& json, Emission& emission);

void to_json(nlohmann::json& json, const ScatterInput& input);
void from_json(const nlohmann::json& json, ScatterInput& input);

// Mesh has no table, unlike the TriangleMesh, which is read strictly by the template.
void to_json(nlohmann::json& json, const Mesh& mesh);
void from_json(const nlohmann::json& json, Mesh& mesh);
void to_json(nlohmann::json& json, const LightToWorld& light_to_world);
void from_json(const nlohmann::json& json, LightToWorld& light_to_world);

void to_json(nlohmann::json& json, const FormerSketchUpSun& sun);
void from_json(const nlohmann::json& json, FormerSketchUpSun& sun);

// A tag: there is nothing to say about it.
void to_json(nlohmann::json& json, const SketchUpSun&);
// Declared although there is no member to fill, because get needs a from_json for the type.
void from_json(const nlohmann::json& json, SketchUpSun&);

namespace detail {

// These stand in the inner namespace because lookup by argument does not search the enclosing one:
// in world they would not be found for a type of detail.
void to_json(nlohmann::json& json, const SketchUpPersistentMaterialId& id);
void from_json(const nlohmann::json& json, SketchUpPersistentMaterialId& id);

}  // namespace detail

}  // namespace world

namespace imaging {

// The table stands in imaging, next to its type, and uses the same kind of fields as those in
// world.
constexpr auto JsonFields(const ToneMappingData&) {
  using util::JsonField;
  return std::tuple{
      JsonField{"denoise", &ToneMappingData::denoise},
      JsonField{"exposure", &ToneMappingData::exposure},
      JsonField{"vignette", &ToneMappingData::vignette},
      JsonField{"tonemap_operator_type", &ToneMappingData::tonemap_operator_type},
      JsonField{"reinhard_white_point", &ToneMappingData::reinhard_white_point},
      JsonField{"white_balance_temperature", &ToneMappingData::white_balance_temperature},
      JsonField{"white_balance_tint", &ToneMappingData::white_balance_tint},
      JsonField{"contrast", &ToneMappingData::contrast},
      JsonField{"backplate_type", &ToneMappingData::backplate_type},
      JsonField{"checkers_size", &ToneMappingData::checkers_size},
      JsonField{"checkers_color_even", &ToneMappingData::checkers_color_even},
      JsonField{"checkers_color_odd", &ToneMappingData::checkers_color_odd},
  };
}

// The general templates are in world and are not found for a type of imaging. So this type needs
// both functions declared, although it has a table.
void to_json(nlohmann::json& json, const ToneMappingData& tone_mapping);
void from_json(const nlohmann::json& json, ToneMappingData& tone_mapping);

}  // namespace imaging
