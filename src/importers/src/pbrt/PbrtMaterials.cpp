/*
 * Converts pbrt materials, their textures and the light of glowing surfaces into world entities
 * and returns the ids. Each converter makes a name, then the textures, then the material that
 * refers to them by id. Matte, plastic, substrate, mirror and the fallback go through
 * CreateMaterial as PBR materials, while metal and glass have types of their own and are created
 * directly. The texture functions make new entities at each call and don't look for equal ones, so
 * sharing depends on the material cache in MakeMaterial.
 */
#include <fmt/format.h>

#include <algorithm>

#include "cgmath/Spectrum.h"
#include "logging/Check.h"
#include "pbrt/GeometryEntityBuilder.h"
#include "world/images/ImageData.h"
#include "world/materials/LegacyMaterial.h"
#include "world/materials/Texture.h"

namespace pbrtimporter {
namespace {

using world::LegacyMaterialType;

// A light given by temperature keeps its temperature and scale. One given by colour is split into
// a colour and a power. Other kinds fail the check.
world::Emission ConvertAreaLight(const pbrt::AreaLight& light) {
  world::Emission emission;
  emission.enabled = true;
  if (const auto* body = dynamic_cast<const pbrt::DiffuseAreaLightBB*>(&light)) {
    emission.mode = world::EmissionMode::kTemperature;
    emission.temperature_K = body->temperature;
    emission.power = body->scale;
    return emission;
  }
  const auto* colored = dynamic_cast<const pbrt::DiffuseAreaLightRGB*>(&light);
  CHECK(colored, "Unsupported light found");
  const auto& [r, g, b] = colored->L;
  emission.mode = world::EmissionMode::kColor;
  // The largest channel becomes the power, so no channel of the colour exceeds 1. L = (4, 2, 1)
  // gives power 4 and colour (1, 0.5, 0.25). The lower bound of 1 leaves dim lights as they are,
  // (0.5, 0.2, 0) with power 1, and avoids a division by zero for black.
  emission.power = std::max({r, g, b, 1.0f});
  emission.color = cgmath::RgbColor<float>{r, g, b} * (1 / emission.power);
  return emission;
}

// In the format v = 0 is an image's lower edge, in the world its upper one.
world::UvMapping MakeMapping(const pbrt::ImageTexture& image) { return {{{image.uscale, -image.vscale}, {0, 1}, 0}}; }

// Samples take precedence over the colour, which counts when there are none. The spectrum is
// passed by value, so that sorting leaves the scene's own list alone.
cgmath::Tuple3<float> ConvertMetalValue(const pbrt::vec3f& color, pbrt::Spectrum spectrum) {
  auto& samples = spectrum.spd;
  if (samples.empty()) return {color.x, color.y, color.z};

  // Pairs compare by their first part, here the wavelength. (600, 0.2), (400, 0.9) becomes the
  // lists 400, 600 and 0.9, 0.2, which still match by position.
  std::ranges::sort(samples);
  std::vector<float> wavelengths, values;
  for (const auto& [wavelength, value] : samples) {
    wavelengths.push_back(wavelength);
    values.push_back(value);
  }
  const auto rgb = cgmath::FromSampledSpectrum(wavelengths.data(), values.data(), samples.size());
  return {rgb.r, rgb.g, rgb.b};
}

}  // namespace

std::string GeometryEntityBuilder::MakeName(const pbrt::Material& material, const std::string& kind) {
  // Counts named materials as well. After a matte called "wall", the next one without a name is
  // "Matte-2".
  const int number = ++kind_counts_[kind];
  return material.name.empty() ? fmt::format("{}-{}", kind, number) : material.name;
}

// Finishes a PBR material. Type and data are set before EnsureTexturesExist, which thus sees the
// material as it will be stored, and what that call changes is still in time for the entity.
util::UUID GeometryEntityBuilder::CreateMaterial(const std::string& name, world::Material material,
                                                 world::PBRMaterial pbr) {
  material.type = world::MaterialType::kPBR;
  material.data = std::move(pbr);
  material.EnsureTexturesExist(world_);
  return world::CreateMaterialEntity(world_, name, material).Get<util::UUID>();
}

util::UUID GeometryEntityBuilder::ConvertMatte(const pbrt::MatteMaterial& source, const pbrt::AreaLight* area_light) {
  const std::string name = MakeName(source, "Matte");
  world::Material material;
  material.color_id = MakeTexture(source.map_kd, source.kd);
  // Without a light the emission keeps its default.
  if (area_light) material.emission = ConvertAreaLight(*area_light);
  return CreateMaterial(name, material, world::ConvertLegacyMaterial(LegacyMaterialType::kDiffuse, {}, world_));
}

// The diffuse part gives the base colour, the specular part the glossy colour. For each, a map
// comes before the plain value.
util::UUID GeometryEntityBuilder::ConvertPlastic(const pbrt::PlasticMaterial& source) {
  const std::string name = MakeName(source, "Plastic");
  world::Material material;
  material.color_id = MakeTexture(source.map_kd, source.kd);
  world::LegacyMaterialSettings settings;
  settings.roughness_id = MakeFloatTexture(source.map_roughness, source.roughness);
  settings.glossy_color_id = MakeTexture(source.map_ks, source.ks);
  return CreateMaterial(name, material, world::ConvertLegacyMaterial(LegacyMaterialType::kPlastic, settings, world_));
}

util::UUID GeometryEntityBuilder::ConvertSubstrate(const pbrt::SubstrateMaterial& source) {
  const std::string name = MakeName(source, "Substrate");
  world::Material material;
  material.color_id = MakeTexture(source.map_kd, source.kd);
  world::LegacyMaterialSettings settings;
  // The roughness of the u direction stands for the whole surface.
  settings.roughness_id = MakeFloatTexture(source.map_uRoughness, source.uRoughness);
  return CreateMaterial(name, material, world::ConvertLegacyMaterial(LegacyMaterialType::kCoated, settings, world_));
}

util::UUID GeometryEntityBuilder::ConvertMirror(const pbrt::MirrorMaterial& source) {
  const std::string name = MakeName(source, "Mirror");
  world::Material material;
  material.color_id = MakeConstant(source.kr);
  return CreateMaterial(name, material, world::ConvertLegacyMaterial(LegacyMaterialType::kMirror, {}, world_));
}

// Doesn't use CreateMaterial, which would set the type to PBR. The values eta and k are converted
// separately, so one may come from samples and the other from a colour.
util::UUID GeometryEntityBuilder::ConvertMetal(const pbrt::MetalMaterial& source) {
  const std::string name = MakeName(source, "Metal");
  world::MetalMaterial metal;
  metal.roughness_id = MakeFloatTexture(source.map_roughness, source.roughness);
  metal.metallic_ior = ConvertMetalValue(source.eta, source.spectrum_eta);
  metal.absorption_coefficient = ConvertMetalValue(source.k, source.spectrum_k);
  world::Material material;
  material.type = world::MaterialType::kMetal;
  material.data = metal;
  return world::CreateMaterialEntity(world_, name, material).Get<util::UUID>();
}

util::UUID GeometryEntityBuilder::ConvertGlass(const pbrt::GlassMaterial& source) {
  const std::string name = MakeName(source, "Glass");
  world::GlassMaterial glass;
  // Null means no map, so this is a constant of 0, a smooth surface.
  glass.roughness_id = MakeFloatTexture(nullptr, 0);
  // An index of 0 counts as not given and becomes 1.5, while 1.33 stays 1.33.
  glass.ior = source.index == 0 ? 1.5f : source.index;
  glass.transparent_shadows = false;
  world::Material material;
  material.type = world::MaterialType::kGlass;
  material.color_id = MakeConstant(source.kr);
  material.data = glass;
  return world::CreateMaterialEntity(world_, name, material).Get<util::UUID>();
}

// In a colour that nobody overlooks.
util::UUID GeometryEntityBuilder::CreateFallbackMaterial() {
  world::Material material;
  material.color_id = MakeConstant({0, 1, 1});
  // Counts by itself, because MakeName needs a material and there may be none here. The first is
  // "Fallback-1".
  return CreateMaterial(fmt::format("Fallback-{}", ++kind_counts_["Fallback"]), material,
                        world::ConvertLegacyMaterial(LegacyMaterialType::kDiffuse, {}, world_));
}

util::UUID GeometryEntityBuilder::MakeConstant(const pbrt::vec3f& color) {
  return world::CreateConstantTextureEntity(world_, {color.x, color.y, color.z}).Get<util::UUID>();
}

// The file name is taken relative to the scene's folder. Each use makes its own image entity,
// though the pixels are requested through the loader's cache.
util::UUID GeometryEntityBuilder::MakeImage(const pbrt::ImageTexture& texture) {
  const util::Path path = folder_ / texture.fileName;
  world::ImageData image = world::MakeImageDataSource(path, world::ImageSource::kDisk);
  image.image = loader_.LoadFromCacheOrDisk(path);
  return world::CreateImageEntity(world_, std::move(image)).Get<util::UUID>();
}

// The texture comes before the colour. A null pointer fails all the casts, so a material without a
// map ends at the last line with its plain colour, as does a kind of texture that isn't handled.
util::UUID GeometryEntityBuilder::MakeTexture(const pbrt::Texture::SP& texture, const pbrt::vec3f& color) {
  if (const auto* constant = dynamic_cast<const pbrt::ConstantTexture*>(texture.get())) {
    return MakeConstant(constant->value);
  }
  if (const auto* image = dynamic_cast<const pbrt::ImageTexture*>(texture.get())) {
    world::ImageTexture result;
    result.image_id = MakeImage(*image);
    result.mapping = MakeMapping(*image);
    return world::CreateTextureEntity(world_, world::Texture(result)).Get<util::UUID>();
  }
  if (const auto* checkers = dynamic_cast<const pbrt::CheckerTexture*>(texture.get())) {
    world::BaseCheckersTexture<false> result;
    // The two fields are constants here, tex2 for the odd ones and tex1 for the even ones.
    // Swapping them would shift the pattern by one field.
    result.odd_texture_id = MakeConstant(checkers->tex2);
    result.even_texture_id = MakeConstant(checkers->tex1);
    result.uv_transform.scale = {checkers->uscale, checkers->vscale};
    return world::CreateTextureEntity(world_, world::Texture(result)).Get<util::UUID>();
  }
  return MakeConstant(color);
}

util::UUID GeometryEntityBuilder::MakeFloatTexture(const pbrt::Texture::SP& texture, float value) {
  const auto* image = dynamic_cast<const pbrt::ImageTexture*>(texture.get());
  // Null ends here too, which ConvertGlass relies on.
  if (!image) return world::CreateFloatConstantTextureEntity(world_, value).Get<util::UUID>();

  world::FloatImageTexture result;
  result.image_id = MakeImage(*image);
  result.mapping = MakeMapping(*image);
  return world::CreateTextureEntity(world_, world::Texture(result)).Get<util::UUID>();
}

}  // namespace pbrtimporter
