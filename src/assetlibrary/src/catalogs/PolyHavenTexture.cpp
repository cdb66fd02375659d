/*
 * Chooses the maps of a texture that a PBR material can use and later builds that material from
 * them. ChooseFiles filters the service's list through kUsedMaps, and Configure goes through the
 * same table to find the files again by suffix. Configure first reads all images and only then
 * changes the material, so a file that can't be read leaves the scene alone. The size of the old
 * colour texture is carried over to the new maps.
 */
#include "catalogs/PolyHavenTexture.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <array>
#include <nlohmann/json.hpp>
#include <utility>
#include <vector>

#include "catalogs/WebService.h"
#include "imaging/ImageLoader.h"
#include "world/World.h"
#include "world/images/ImageData.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"

namespace asslib {

namespace {

// The numbers stand in the log.
enum class PolyHavenTextureType { kDiffuse = 3, kNormalGl = 9, kRoughness = 10 };

// `name` selects the map in the service's list, while `suffix` ends the local file name and links
// ChooseFiles to Configure.
struct UsedMap {
  PolyHavenTextureType type;
  std::string_view name;  // in the service's list
  std::string_view suffix;
  std::string_view label;
};

constexpr std::array<UsedMap, 3> kUsedMaps = {{
    {PolyHavenTextureType::kDiffuse, "diffuse", "_diffuse", "diffuse"},
    {PolyHavenTextureType::kRoughness, "rough", "_roughness", "roughness"},
    {PolyHavenTextureType::kNormalGl, "normal_gl", "_normal_gl", "normal map"},
}};

// Known but not needed; listed so that ChooseFiles passes over them without logging an error.
constexpr std::array<std::string_view, 9> kUnusedMaps = {"ao",   "arm",      "blend", "bump",     "displacement",
                                                         "gltf", "metallic", "mtlx",  "normal_dx"};

// Builds the chain from image entity to texture entity to the material's slot, each link an id.
// The material must already hold PBR data, otherwise std::get throws for the roughness map.
void SetMap(world::World& world, world::Material& material, PolyHavenTextureType type, const world::ImageData& image) {
  const util::UUID image_id = world::CreateImageEntity(world, image).Get<util::UUID>();
  const auto create = [&](auto texture) {
    texture.image_id = image_id;
    return world::CreateTextureEntity(world, texture).template Get<util::UUID>();
  };
  switch (type) {
    case PolyHavenTextureType::kDiffuse:
      material.color_id = create(world::ImageTexture());
      break;
    case PolyHavenTextureType::kRoughness:
      // Roughness is one number per point, hence the float texture rather than the colour one.
      std::get<world::PBRMaterial>(material.data).roughness_id = create(world::FloatImageTexture());
      break;
    case PolyHavenTextureType::kNormalGl:
      material.normal_map.normal_id = create(world::ImageTexture());
      break;
  }
}

// Null when the id names no entity or one that is no texture. std::get_if accepts null, so callers
// can pass the result straight on.
world::TextureData* FindTexture(world::World& world, util::UUID id) {
  const auto entity = world.GetByUUID(id);
  return entity && entity->Has<world::Texture>() ? &entity->Get<world::Texture>().data : nullptr;
}

using TextureSize = cgmath::Tuple2<float>;

// What one repetition of the texture coordinates covers, if the material's colour image tells.
std::optional<TextureSize> GetUvSize(world::World& world, const world::Material& material) {
  const auto* image = std::get_if<world::ImageTexture>(FindTexture(world, material.color_id));
  // Also nothing when the image uses texture coordinates but has no size set.
  return image && std::holds_alternative<world::UvMapping>(image->mapping) ? image->texture_size_meters : std::nullopt;
}

// With an old size of 0.5 by 0.5 all image maps get 0.5 by 0.5 and keep their mapping. Without one
// they get 1 by 1 and box mapping.
void ScaleImageTextures(world::World& world, const world::Material& material,
                        const std::optional<TextureSize>& uv_size) {
  for (const util::UUID id : material.GetTextureIds()) {
    const auto scale = [&](auto* image) {
      if (!image) return;
      image->texture_size_meters = uv_size.value_or(TextureSize{1, 1});  // objects are measured in metres
      if (!uv_size) image->mapping = world::BoxMapping();
      world.GetByUUID(id)->MarkDirty();
    };
    world::TextureData* texture = FindTexture(world, id);
    // At most one of the two calls gets a pointer. For a constant texture, such as the opacity,
    // both get null and do nothing.
    scale(std::get_if<world::ImageTexture>(texture));
    scale(std::get_if<world::FloatImageTexture>(texture));
  }
}

}  // namespace

PolyHavenTexture::PolyHavenTexture(const AssetInfo& info, std::string provider, const util::Path& folder,
                                   PolyHavenFormat format, cgmath::Tuple2<int> dimensions_mm)
    : PolyHavenAsset(info, std::move(provider), folder, std::move(format)) {
  // Both sides must be known: 2000 by 0 leaves the size unset.
  if (dimensions_mm.x >= 1 && dimensions_mm.y >= 1) dimensions_mm_ = dimensions_mm;
}

FileList PolyHavenTexture::ChooseFiles(const nlohmann::json& list) const {
  const nlohmann::json& maps = GetMember(list, "maps");
  // Three levels: map, resolution, file type. Maps that are not used are checked as well, so a
  // malformed record in one of them makes the whole asset fail.
  CheckFileRecords(maps, 3);

  FileList files;
  for (const auto& member : maps.items()) {
    // One map goes by two names, and both would have the same file.
    if (member.key() == "roughness" && maps.contains("rough")) continue;
    // With both names present only "rough" is taken. "roughness" alone is treated as "rough" and
    // finds the same table entry and suffix.
    const std::string name = member.key() == "roughness" ? "rough" : member.key();

    if (const auto used = std::ranges::find(kUsedMaps, name, &UsedMap::name); used != kUsedMaps.end()) {
      // Throws when this map lacks the wanted format, so an asset is never resolved with some of
      // its used maps left out for that reason.
      files.push_back(ChooseFormat(member.value(), used->suffix));
    } else if (std::ranges::find(kUnusedMaps, name) == kUnusedMaps.end()) {
      spdlog::error("Unknown texture type: {}", name);
    }
  }
  if (files.empty()) {
    throw AssetResolutionException(
        fmt::format("For asset '{}', could not find a colour, roughness or normal map", GetId()));
  }
  return files;
}

bool PolyHavenTexture::Configure(world::World& world, world::Entity entity,
                                 const std::shared_ptr<imaging::AggregateImageCache>& image_cache) const {
  // Nothing to apply the maps to, which doesn't count as a failure.
  if (!entity.Has<world::Material>()) return true;

  // The material stays as it is unless all maps can be read.
  std::vector<std::pair<PolyHavenTextureType, world::ImageData>> images;
  for (const UsedMap& map : kUsedMaps) {
    const std::optional<util::Path> path = FindFile(map.suffix);
    // The service's list had no such map; the others are still applied.
    if (!path) continue;
    const imaging::ImageVariant pixels = imaging::ImageLoader(image_cache).LoadFromCacheOrDisk(*path);
    if (std::holds_alternative<std::monostate>(pixels)) {
      spdlog::error("Failed to load image for texture type {} from path {}", static_cast<int>(map.type), *path);
      spdlog::error("Failed to configure {} texture", map.label);
      return false;
    }
    images.emplace_back(map.type, world::ImageData{pixels, world::DiskImageRef{*path, *path}, dimensions_mm_});
  }

  auto& material = entity.Get<world::Material>();
  // Has to be read before SetMap puts a new texture into the colour slot, as the old one's size
  // would be out of reach afterwards.
  const std::optional<TextureSize> uv_size = GetUvSize(world, material);
  material.Init(world::MaterialType::kPBR, world);
  material.opacity_id = world::CreateFloatConstantTextureEntity(world, 1.0f).Get<util::UUID>();
  for (const auto& [type, image] : images) SetMap(world, material, type, image);
  // Comes after SetMap because it finds the new textures through the ids in the material.
  ScaleImageTextures(world, material, uv_size);
  entity.MarkDirty();
  return true;
}

}  // namespace asslib
