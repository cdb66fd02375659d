/*
 * Notes on a render material which paths the host's pictures have, and exchanges those pictures in
 * the textures and images that the material uses. An image is recognised by its cache key, which
 * is looked up in the table of changes. A successor overwrites the image entity in place, so
 * textures keep their image ids; a null one turns the texture itself into a constant.
 */
#include "materials/HostPictures.h"

#include "cgmath/SrgbCurve.h"
#include "materials/RenderMaterial.h"
#include "world/Find.h"
#include "world/materials/TextureInputs.h"
#include "world/sketchup/SketchUpPictures.h"

namespace su {
namespace {

void MakePlain(world::Entity material, const world::SketchUpMaterial& of_host, world::Entity texture) {
  util::UUID& normal_id = material.Get<world::Material>().normal_map.normal_id;
  auto& data = texture.Get<world::Texture>();
  if (normal_id == texture.Get<util::UUID>()) {
    // A normal map is dropped by its id. A number texture keeps its multiplier, so a roughness
    // picture scaled by 0.5 becomes a constant 0.5.
    normal_id = util::UUID(0);
  } else if (const auto* values = std::get_if<world::FloatImageTexture>(&data.data)) {
    data = world::FloatConstantTexture{values->multiplier};
  } else {
    data = world::ConstantTexture{cgmath::DecodeSrgb(of_host.color)};
  }
  texture.MarkDirty();
  material.MarkDirty();
}

}  // namespace

void RememberPictures(world::Entity material) {
  material.Remove<world::SketchUpPictures>();
  const auto textures = GetTextures(material.Get<world::SketchUpMaterial>());
  for (std::size_t i = 0; i < textures.size(); ++i) {
    // Without images the component stays absent. Otherwise it has one path for each place, empty
    // where there is no image.
    if (!textures[i]->image) continue;
    auto& paths = material.GetOrEmplace<world::SketchUpPictures>().paths;
    paths.resize(textures.size());
    paths[i] = textures[i]->path;
  }
}

void ChangePictures(world::World& world, world::Entity material, const world::SketchUpMaterial& of_host,
                    const PictureChanges& changes) {
  const auto find = [&](const world::ImageData* image) {
    return image ? changes.find(image->GetCacheKey()) : changes.end();
  };

  const world::EntityDependencies dependencies = world::GetMaterialDependencies(world, material);
  // Textures must go before images, because the second loop changes the images that this one looks
  // up. With "a" leading to "b" and "b" to null, an image already turned into "b" would be made
  // plain as well.
  for (const util::UUID id : dependencies.texture_ids) {
    const auto texture = world::FindWith<world::Texture>(world, id);
    if (!texture) continue;
    const util::UUID image_id = GetTextureInputs(texture->Get<world::Texture>()).image_id;
    const auto change = find(world::FindComponent<world::ImageData>(world, image_id));
    if (change != changes.end() && !change->second) MakePlain(material, of_host, *texture);
  }
  for (const util::UUID id : dependencies.image_ids) {
    const auto entity = world::FindWith<world::ImageData>(world, id);
    const auto change = find(entity ? &entity->Get<world::ImageData>() : nullptr);
    if (change == changes.end() || !change->second) continue;

    auto& image = entity->Get<world::ImageData>();
    // `MakeImageData` starts from a fresh image and doesn't set the dimensions, so they are
    // carried over.
    const auto dimensions_mm = image.dimensions_mm;
    image = MakeImageData(world, of_host, *change->second);
    image.dimensions_mm = dimensions_mm;
    entity->MarkDirty();
    material.MarkDirty();
  }
}

}  // namespace su
