/*
 * Carries a render material's settings from one world into another, with the textures and images
 * they need, and then puts the host's present pictures where its former ones were. The steps
 * depend on their order: the settings name the dependencies, the picture changes look for the
 * copies in the destination, and the note of the host's pictures comes last. The destination
 * material must hold its `world::SketchUpMaterial` beforehand.
 */
#include "materials/CopyMaterial.h"

#include "materials/HostPictures.h"
#include "materials/RenderMaterial.h"
#include "world/Find.h"
#include "world/materials/TextureInputs.h"
#include "world/sketchup/SketchUpPictures.h"

namespace su {
namespace {

// The pictures that the host gave the material, by the places of its textures. Older documents don't tell; in those,
// what is embedded is the host's.
std::vector<util::Path> FindHostPictures(const world::World& source, world::ConstEntity material) {
  if (const auto* pictures = material.TryGet<world::SketchUpPictures>()) return pictures->paths;

  const auto& settings = material.Get<world::Material>();
  const auto* pbr = std::get_if<world::PBRMaterial>(&settings.data);
  // The places follow `GetTextures`: 0 is colour, 1 metallic, 2 roughness, 3 normal.
  std::vector<util::Path> paths(4);
  const auto find = [&](std::size_t place, util::UUID texture_id) {
    const auto* texture = world::FindComponent<world::Texture>(source, texture_id);
    if (!texture) return;
    const auto* image = world::FindComponent<world::ImageData>(source, GetTextureInputs(*texture).image_id);
    if (image && std::holds_alternative<world::EmbeddedImageRef>(image->source)) paths[place] = image->GetCacheKey();
  };
  // Opacity can come from the alpha of the colour picture, so both belong to place 0. Colour goes
  // second and wins if both have an embedded image.
  find(0, settings.opacity_id);
  find(0, settings.color_id);
  if (pbr) find(1, pbr->metallic_id);
  if (pbr) find(2, pbr->roughness_id);
  find(3, settings.normal_map.normal_id);
  return paths;
}

PictureChanges FindChanges(const std::vector<util::Path>& before, const world::SketchUpMaterial& of_host) {
  const auto textures = GetTextures(of_host);
  PictureChanges changes;
  // `emplace` keeps the first entry for a path, so the three loops are ranked: same place, same
  // path, no successor. With "a" and "b" before and only a colour texture "c" now, "a" leads to
  // "c", "c" to itself and "b" to null.
  for (std::size_t i = 0; i < std::min(before.size(), textures.size()); ++i) {
    if (!before[i].IsEmpty() && textures[i]->image) changes.emplace(before[i], textures[i]);
  }
  // The image cache can't tell apart the textures of two materials whose files had the same name.
  for (const world::SketchUpTexture* texture : textures) {
    if (texture->image) changes.emplace(texture->path, texture);
  }
  for (const util::Path& path : before) {
    if (!path.IsEmpty()) changes.emplace(path, nullptr);
  }
  return changes;
}

}  // namespace

void CopyMaterial(const world::World& source, world::ConstEntity stored, world::World& destination,
                  world::Entity material) {
  material.Get<world::Material>() = stored.Get<world::Material>();
  material.MarkDirty();

  const world::EntityDependencies dependencies = world::GetMaterialDependencies(source, stored);
  for (const util::UUID id : dependencies.texture_ids) CopyDependency<world::Texture>(source, id, destination);
  for (const util::UUID id : dependencies.image_ids) CopyDependency<world::ImageData>(source, id, destination);

  const auto& of_host = material.Get<world::SketchUpMaterial>();
  ChangePictures(destination, material, of_host, FindChanges(FindHostPictures(source, stored), of_host));
  RememberPictures(material);
}

}  // namespace su
