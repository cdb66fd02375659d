/*
 * Turns one Assimp material into a PBR material of the world and returns its id. Values are looked
 * up by Assimp's keys and become constant textures, or factors of an image where there is one.
 * ConvertMaterial settles the base colour first, because the opacity depends on both its alpha and
 * its image; the helpers then fill in roughness, metalness, opacity and emission. A glossiness
 * factor marks the older glTF model and switches several of these choices.
 */
#include "assimp/AssimpMaterials.h"

#include <assimp/GltfMaterial.h>
#include <assimp/material.h>
#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "assimp/AssimpDialect.h"
#include "assimp/AssimpTextures.h"
#include "cgmath/SrgbCurve.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"

namespace importer {
namespace {

// An empty result means that the material lacks the key, which lets callers tell a missing value
// from a zero.
std::optional<float> GetFloat(const aiMaterial& material, const char* key) {
  ai_real value = 0;
  return material.Get(key, 0, 0, value) == aiReturn_SUCCESS ? std::optional<float>(value) : std::nullopt;
}

// Linear, whatever the file has.
std::optional<aiColor4D> GetColor(const AssimpImportContext& context, const aiMaterial& material, const char* key) {
  aiColor4D color(0, 0, 0, 1);
  if (material.Get(key, 0, 0, color) != aiReturn_SUCCESS) return std::nullopt;
  // Only the three colours go through the curve, where 0.5 becomes about 0.21. Alpha is a share
  // and not a colour, so it stays.
  if (HasScreenColors(context.scene, context.extension)) {
    const auto [r, g, b] = cgmath::DecodeSrgb({color.r, color.g, color.b});
    color = {r, g, b, color.a};
  }
  return color;
}

float Saturate(float value) { return std::clamp(value, 0.0f, 1.0f); }

util::UUID MakeColorTexture(world::World& world, util::UUID image, world::ColorSpace color_space) {
  world::ImageTexture texture;
  texture.image_id = image;
  texture.color_space = color_space;
  return world::CreateTextureEntity(world, world::Texture(texture)).Get<util::UUID>();
}

// The multiplier is the material's factor, which scales the chosen channel. The image holds
// measurements, so it is read as linear; the sRGB curve would shift them.
util::UUID MakeFloatTexture(world::World& world, util::UUID image, float multiplier, world::Channel channel) {
  world::FloatImageTexture texture;
  texture.image_id = image;
  texture.multiplier = multiplier;
  texture.channel = channel;
  texture.color_space = world::ColorSpace::kLinear;
  return world::CreateTextureEntity(world, world::Texture(texture)).Get<util::UUID>();
}

util::UUID MakeConstant(world::World& world, float value) {
  return world::CreateFloatConstantTextureEntity(world, value).Get<util::UUID>();
}

// The older model of glTF has it. Assimp gives such a material the values of the newer model as well.
std::optional<float> GetGlossiness(const aiMaterial& material) { return GetFloat(material, "$mat.glossinessFactor"); }

// One minus the glossiness, which an image may scale with its alpha.
util::UUID ConvertGlossiness(AssimpImportContext& context, const aiMaterial& source, float glossiness) {
  // The specular image carries the glossiness in its alpha channel. Without it, the factor alone
  // decides: 0.7 gives a roughness of 0.3.
  const auto image = LoadMaterialTexture(context, source, {aiTextureType_SPECULAR});
  if (!image) return MakeConstant(context.world, Saturate(1 - glossiness));

  world::FloatImageTexture inverse;
  inverse.image_id = *image;
  inverse.invert = true;
  inverse.channel = world::Channel::kAlpha;
  inverse.color_space = world::ColorSpace::kLinear;
  const auto roughness = world::CreateTextureEntity(context.world, world::Texture(inverse)).Get<util::UUID>();
  // With a full factor the constant would have no weight in the mix, so the inverted image is
  // enough.
  if (glossiness >= 1) return roughness;

  // Mixing in 1 with the weight 1 - glossiness gives 1 - glossiness * alpha. For a factor of 0.8
  // and an alpha of 0.5 that is 0.5 * 0.8 + 1 * 0.2 = 0.6, the same as 1 - 0.4.
  const world::BaseMixTexture<true> mix{roughness, MakeConstant(context.world, 1), 1 - glossiness};
  return world::CreateTextureEntity(context.world, world::Texture(mix)).Get<util::UUID>();
}

// Tries three sources in turn: the glossiness model, one image for both values, and separate
// images or constants. The glossiness has to be asked for first, because such a material has the
// newer values as well.
void ConvertMetallicAndRoughness(AssimpImportContext& context, const aiMaterial& source, world::PBRMaterial& pbr) {
  if (const auto glossiness = GetGlossiness(source)) {
    pbr.metallic_id = MakeConstant(context.world, 0);
    pbr.roughness_id = ConvertGlossiness(context, source, *glossiness);
    return;
  }

  float roughness = GetFloat(source, "$mat.roughnessFactor").value_or(0.5f);
  const float shininess = GetFloat(source, "$mat.shininess").value_or(0.0f);
  // Shininess only counts where there is no roughness factor. An exponent of 6 gives sqrt(2 / 8) =
  // 0.5 and one of 30 gives 0.25; zero leaves the default of 0.5.
  if (!GetFloat(source, "$mat.roughnessFactor") && shininess > 0) roughness = std::sqrt(2 / (shininess + 2));
  roughness = Saturate(roughness);
  const float metallic = Saturate(GetFloat(source, "$mat.metallicFactor").value_or(0.0f));

  // Outside glTF the type is "none", which no texture has, so the separate images below get their
  // turn.
  if (const auto both = LoadMaterialTexture(context, source, {GetMetallicRoughnessType(context.extension)})) {
    pbr.metallic_id = MakeFloatTexture(context.world, *both, metallic, world::Channel::kBlue);
    pbr.roughness_id = MakeFloatTexture(context.world, *both, roughness, world::Channel::kGreen);
    return;
  }
  const auto convert = [&](aiTextureType type, float value) {
    const auto image = LoadMaterialTexture(context, source, {type});
    return image ? MakeFloatTexture(context.world, *image, value, world::Channel::kLuminance)
                 : MakeConstant(context.world, value);
  };
  pbr.metallic_id = convert(aiTextureType_METALNESS, metallic);
  pbr.roughness_id = convert(aiTextureType_DIFFUSE_ROUGHNESS, roughness);
}

util::UUID ConvertOpacity(AssimpImportContext& context, const aiMaterial& source, float base_alpha,
                          std::optional<util::UUID> color_image) {
  float opacity = GetFloat(source, "$mat.opacity").value_or(1.0f);
  // Written as a negation so that a value that isn't a number counts as opaque too, like zero and
  // values out of range.
  if (!(opacity > 0) || opacity > 1) opacity = 1;

  // glTF says how its alpha is meant, and Assimp repeats the base colour's alpha as the opacity in any case.
  aiString alpha_mode;
  const bool has_mode = source.Get("$mat.gltf.alphaMode", 0, 0, alpha_mode) == aiReturn_SUCCESS;
  const bool blends = has_mode && alpha_mode != aiString("OPAQUE");
  // The mode overrides the opacity from above. A base alpha of 0.4 gives 1 with "OPAQUE" and 0.4
  // with another mode, where even 0 is kept.
  if (has_mode) opacity = blends ? Saturate(base_alpha) : 1.0f;

  if (const auto image = LoadMaterialTexture(context, source, {aiTextureType_OPACITY})) {
    // A picture that is also the colour, as of leaves, has its opacity in the alpha channel.
    const auto channel = image == color_image ? world::Channel::kAlpha : world::Channel::kLuminance;
    return MakeFloatTexture(context.world, *image, opacity, channel);
  }
  // Without an opacity image of its own, a glTF material that isn't opaque takes the alpha of its
  // colour image, scaled by the base alpha.
  if (blends && color_image) return MakeFloatTexture(context.world, *color_image, opacity, world::Channel::kAlpha);
  return MakeConstant(context.world, opacity);
}

// Splits the emitted colour into a colour whose largest part is 1 and a power. The colour (2, 1,
// 0.5) with an intensity of 3 becomes (1, 0.5, 0.25) with a power of 6.
void ConvertEmission(const AssimpImportContext& context, const aiMaterial& source, world::Emission& emission) {
  const aiColor4D color = GetColor(context, source, "$clr.emissive").value_or(aiColor4D(0, 0, 0, 1));
  const float strongest = std::max({color.r, color.g, color.b});
  const float power = strongest * GetFloat(source, "$mat.emissiveIntensity").value_or(1.0f);
  const bool has_texture =
      source.GetTextureCount(aiTextureType_EMISSIVE) > 0 || source.GetTextureCount(aiTextureType_EMISSION_COLOR) > 0;
  // With an emissive image, or without power, the emission stays as it was. The test also keeps a
  // black colour from the division by its strongest part, which is 0.
  if (has_texture || !(power > 0)) return;

  emission.enabled = true;
  emission.mode = world::EmissionMode::kColor;
  emission.color = {color.r / strongest, color.g / strongest, color.b / strongest};
  emission.power = power;
}

}  // namespace

util::UUID ConvertMaterial(AssimpImportContext& context, unsigned index) {
  const aiMaterial& source = *context.scene.mMaterials[index];
  world::World& world = context.world;
  world::Material material;
  world::PBRMaterial pbr;

  // Base colour: an image stands in for the value.
  const bool has_glossiness = GetGlossiness(source).has_value();
  // With a glossiness factor the colour is the diffuse one, as the base colour belongs to the
  // newer model. The images below follow the same rule. Light grey stands in where there is no
  // colour.
  const auto base = has_glossiness ? std::nullopt : GetColor(context, source, "$clr.base");
  const aiColor4D color =
      base ? *base : GetColor(context, source, "$clr.diffuse").value_or(aiColor4D(0.8f, 0.8f, 0.8f, 1));
  const auto color_image =
      has_glossiness ? LoadMaterialTexture(context, source, {aiTextureType_DIFFUSE})
                     : LoadMaterialTexture(context, source, {aiTextureType_BASE_COLOR, aiTextureType_DIFFUSE});
  material.color_id = color_image
                          ? MakeColorTexture(world, *color_image, world::ColorSpace::kSRGB)
                          : world::CreateConstantTextureEntity(world, {color.r, color.g, color.b}).Get<util::UUID>();

  ConvertMetallicAndRoughness(context, source, pbr);
  // The value's alpha counts even where an image has replaced its colour.
  material.opacity_id = ConvertOpacity(context, source, color.a, color_image);

  // What few formats have.
  if (const auto transmission = GetFloat(source, "$mat.transmission.factor")) {
    pbr.transmission_id = MakeConstant(world, Saturate(*transmission));
  }
  if (const auto clearcoat = GetFloat(source, "$mat.clearcoat.factor")) {
    pbr.clearcoat_id = MakeConstant(world, Saturate(*clearcoat));
    // The coat's roughness is only set together with a coat; without a value the coat is smooth.
    const float roughness = GetFloat(source, "$mat.clearcoat.roughnessFactor").value_or(0.0f);
    pbr.clearcoat_roughness_id = MakeConstant(world, Saturate(roughness));
  }
  // A missing index becomes 0 and so fails the range check, which leaves the default of the PBR
  // material.
  const float ior = GetFloat(source, "$mat.refracti").value_or(0.0f);
  if (ior >= 1 && ior <= 3) pbr.specular_ior = ior;
  if (const auto normal = LoadMaterialTexture(context, source, {aiTextureType_NORMALS})) {
    // Normal maps hold directions, not colours, and decoding them as sRGB would tilt the normals.
    material.normal_map.normal_id = MakeColorTexture(world, *normal, world::ColorSpace::kLinear);
  }
  ConvertEmission(context, source, material.emission);

  material.type = world::MaterialType::kPBR;
  // The local pbr has to be complete by now, and EnsureTexturesExist comes after this so that it
  // works on the finished material.
  material.data = pbr;
  material.EnsureTexturesExist(world);
  const aiString name = const_cast<aiMaterial&>(source).GetName();
  // Unnamed materials are numbered from 1 by their place in the file's list, so index 4 gives
  // "Material-5".
  const std::string text = name.length > 0 ? name.C_Str() : fmt::format("Material-{}", index + 1);
  return world::CreateMaterialEntity(world, text, material).Get<util::UUID>();
}

}  // namespace importer
