#include "materials/CopyMaterial.h"

#include "materials/RenderMaterial.h"
#include "world/materials/Texture.h"

namespace su {
namespace {

// The image cache can't tell apart the textures of two materials whose files had the same name.
void UsePixelsOf(const world::SketchUpMaterial& material, world::ImageData& image) {
  for (const world::SketchUpTexture* texture : GetTextures(material)) {
    if (!texture->image || texture->path != image.GetCacheKey()) continue;
    image.image = texture->image;
    return;
  }
}

}  // namespace

void CopyMaterial(const world::World& source, const world::Material& settings, world::World& destination,
                  world::Entity material) {
  material.Get<world::Material>() = settings;
  material.MarkDirty();

  const world::EntityDependencies dependencies = world::GetMaterialDependencies(source, material);
  for (const util::UUID id : dependencies.texture_ids) CopyDependency<world::Texture>(source, id, destination);
  for (const util::UUID id : dependencies.image_ids) {
    const auto image = CopyDependency<world::ImageData>(source, id, destination);
    if (image) UsePixelsOf(material.Get<world::SketchUpMaterial>(), image->Get<world::ImageData>());
  }
}

}  // namespace su
