/*
 * Builds a physically based render material from one of the host's materials. `MakeRenderMaterial`
 * makes a texture for colour and opacity in every case, and for metallic, roughness and normals
 * only when the host uses that workflow. Each picture goes through `MakeImageData`, which also
 * puts its pixels into the image cache. `GetTextures` sets the order by which other code numbers a
 * material's textures.
 */
#include "materials/RenderMaterial.h"

#include <spdlog/spdlog.h>

#include "cgmath/SrgbCurve.h"
#include "imaging/ImageCache.h"
#include "world/World.h"
#include "world/images/ImageCache.h"
#include "world/materials/Texture.h"

namespace su {
namespace {

using MaterialType = world::SketchUpMaterialType;

bool HasColorImage(const world::SketchUpMaterial& material) {
  // The type decides whether the picture is in use, so an image on a material of another type is
  // ignored.
  const bool is_textured = material.type == MaterialType::kTextured || material.type == MaterialType::kColorizedTexture;
  return is_textured && material.texture.image;
}

bool HasImage(const world::SketchUpTexture& texture) { return !texture.path.IsEmpty() && texture.image; }

// An image texture of either kind, with a new image entity.
template <class ImageTexture>
ImageTexture MakeImageTexture(world::World& world, const world::SketchUpMaterial& material,
                              const world::SketchUpTexture& source) {
  ImageTexture texture;
  texture.image_id = world::CreateImageEntity(world, MakeImageData(world, material, source)).Get<util::UUID>();
  // With a zero or negative side, the texture keeps its default size.
  if (source.size.x > 0.0f && source.size.y > 0.0f) texture.texture_size_meters = source.size;
  return texture;
}

world::Texture MakeColor(world::World& world, const world::SketchUpMaterial& material) {
  if (!HasColorImage(material)) return world::ConstantTexture{cgmath::DecodeSrgb(material.color)};

  auto texture = MakeImageTexture<world::ImageTexture>(world, material, material.texture);
  // The pixels stay as the host sent them; the recolouring goes along as parameters. Each colorize
  // type other than shift counts as tint.
  if (material.type == MaterialType::kColorizedTexture) {
    const bool is_shift = material.colorize_type == world::SketchUpColorizeType::kShift;
    texture.colorize_params = {is_shift ? world::ColorizeMode::kShift : world::ColorizeMode::kTint,
                               material.colorize_deltas, material.color};
  }
  return texture;
}

world::Texture MakeOpacity(world::World& world, const world::SketchUpMaterial& material) {
  // Only the alpha of the colour picture can vary the opacity. At opacity 0.5, a picture with
  // alpha gets the multiplier 0.5, while one without it leads to a constant 0.5.
  if (!HasColorImage(material) || !material.texture.image->GetPixelFormat().HasAlpha()) {
    return world::FloatConstantTexture{material.opacity};
  }
  auto texture = MakeImageTexture<world::FloatImageTexture>(world, material, material.texture);
  texture.multiplier = material.opacity;
  texture.channel = world::Channel::kAlpha;
  texture.color_space = world::ColorSpace::kLinear;
  return texture;
}

util::UUID CreateChannel(world::World& world, const world::SketchUpMaterial& material,
                         const world::SketchUpPbrChannel& channel) {
  // Without a picture the factor is the value itself; with one it scales the picture.
  if (!HasImage(channel.texture))
    return world::CreateFloatConstantTextureEntity(world, channel.factor).Get<util::UUID>();
  auto texture = MakeImageTexture<world::FloatImageTexture>(world, material, channel.texture);
  texture.multiplier = channel.factor;
  return world::CreateTextureEntity(world, texture).Get<util::UUID>();
}

// The caller must have checked that `material.pbr` is set. A disabled map keeps its strength and
// type but gets no texture or image.
world::NormalMap MakeNormalMap(world::World& world, const world::SketchUpMaterial& material) {
  const world::SketchUpNormalMap& normal = material.pbr->normal;
  world::NormalMap map{.enabled = normal.enabled, .strength = normal.scale, .type = normal.type};
  if (normal.enabled && HasImage(normal.texture)) {
    auto texture = MakeImageTexture<world::ImageTexture>(world, material, normal.texture);
    // Normals are directions, not colours, so decoding them as sRGB would bend them.
    texture.color_space = world::ColorSpace::kLinear;
    map.normal_id = world::CreateTextureEntity(world, texture).Get<util::UUID>();
  }
  return map;
}

}  // namespace

world::Material MakeRenderMaterial(world::World& world, const world::SketchUpMaterial& material) {
  // This relies on `kColorizedTexture` being the highest known type. A higher one is only logged:
  // it doesn't count as textured, so the material gets its plain colour and opacity.
  if (material.type > MaterialType::kColorizedTexture) {
    spdlog::error("Unsupported SketchUp material type {}", static_cast<std::uint32_t>(material.type));
  }
  // Colour and opacity textures carry the id of the host's material; those of the other channels
  // don't.
  const auto create_with_id = [&](const world::Texture& texture) {
    const world::Entity entity = world::CreateTextureEntity(world, texture);
    entity.Emplace<world::SketchUpMaterialId>(material.id);
    return entity.Get<util::UUID>();
  };

  world::Material result;
  result.color_id = create_with_id(MakeColor(world, material));
  result.opacity_id = create_with_id(MakeOpacity(world, material));
  auto& pbr = result.data.emplace<world::PBRMaterial>();
  // Both conditions count: a material may have the physically based part and not use that
  // workflow. Its metallic, roughness and normal settings are then not taken over.
  if (material.workflow == world::SketchUpMaterialWorkflow::kMetallicRoughness && material.pbr) {
    pbr.metallic_id = CreateChannel(world, material, material.pbr->metallic);
    pbr.roughness_id = CreateChannel(world, material, material.pbr->roughness);
    result.normal_map = MakeNormalMap(world, material);
  }
  result.EnsureTexturesExist(world);
  return result;
}

// The result has one or four entries, and the index is the place that `SketchUpPictures` uses for
// its paths. The pointers lead into `material`, which must outlive them and stay unchanged.
std::vector<const world::SketchUpTexture*> GetTextures(const world::SketchUpMaterial& material) {
  const auto& pbr = material.pbr;
  if (!pbr) return {&material.texture};
  return {&material.texture, &pbr->metallic.texture, &pbr->roughness.texture, &pbr->normal.texture};
}

world::ImageData MakeImageData(const world::World& world, const world::SketchUpMaterial& material,
                               const world::SketchUpTexture& texture) {
  // The cache entry gets the same path as the image's source below, so the pixels can be found by
  // it later.
  world::GetImageCache(world)->byte_cache->Put(texture.path, texture.image);

  world::ImageData image;
  image.image = texture.image;
  if (texture.path.ExistsAsFile()) {
    image.source = world::DiskImageRef{texture.path, texture.path};
  } else {
    // The colour texture is recognised by its address. Callers must pass the member of `material`
    // itself, as a copy of it would lose the colorized mark.
    const bool is_colorized = material.type == MaterialType::kColorizedTexture && &texture == &material.texture;
    image.source = world::EmbeddedImageRef{
        texture.path, is_colorized ? world::ImageSource::kSketchUpColorized : world::ImageSource::kSketchUp};
  }
  return image;
}

cgmath::Tuple2<float> GetInheritedTextureScale(const world::World& world, std::optional<util::UUID> material_id) {
  const auto entity = material_id ? world.GetByUUID(*material_id) : std::nullopt;
  const auto* material = entity ? entity->TryGet<world::SketchUpMaterial>() : nullptr;
  // No material, an unknown id, one that isn't the host's, or a scale that isn't positive all give
  // 1 by 1, which leaves the coordinates as they are.
  const bool is_known = material && material->texture.scale.x > 0.0f && material->texture.scale.y > 0.0f;
  return is_known ? material->texture.scale : cgmath::Tuple2<float>{1, 1};
}

}  // namespace su
