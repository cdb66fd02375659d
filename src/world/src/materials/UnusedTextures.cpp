/*
 * Clears out textures and images that no material or environment needs. FindUsed gathers the ids
 * in use, and the deletion functions remove the entities outside that set. ForgetUnusedImages
 * works on the image caches instead and keeps what the remaining ImageData entities refer to, so
 * it has to run after a deletion to drop the images of deleted entities.
 */
#include "world/materials/UnusedTextures.h"

#include <set>
#include <unordered_set>
#include <variant>

#include "imaging/ImageCache.h"
#include "world/World.h"
#include "world/images/ImageCache.h"
#include "world/images/ImageData.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"
#include "world/scene/Environment.h"

namespace world {
namespace {

std::unordered_set<util::UUID> FindUsed(const World& world) {
  std::unordered_set<util::UUID> used;
  for (const auto id : world.view<const Material>()) {
    const EntityDependencies dependencies = GetMaterialDependencies(world, world.GetEntity(id));
    used.insert(dependencies.texture_ids.begin(), dependencies.texture_ids.end());
    used.insert(dependencies.image_ids.begin(), dependencies.image_ids.end());
  }
  for (const auto id : world.view<const EnvironmentData>())
    used.insert(GetEnvironmentDependencies(world, world.GetEntity(id)));
  return used;
}

}  // namespace

void DeleteUnusedTexturesAndImages(World& world) {
  // The ids are copied out first, so nothing is deleted while a view is being walked.
  std::vector<util::UUID> all;
  for (const auto id : world.view<Texture>()) all.push_back(world.get<util::UUID>(id));
  for (const auto id : world.view<ImageData>()) all.push_back(world.get<util::UUID>(id));
  DeleteUnusedTexturesAndImages(world, all);
}

void DeleteUnusedTexturesAndImages(World& world, const std::vector<util::UUID>& candidates) {
  const std::unordered_set<util::UUID> used = FindUsed(world);
  for (const util::UUID id : candidates) {
    // Candidates may be stale: an id that is no longer in the world is skipped.
    if (used.contains(id) || !world.HasEntityUUID(id)) continue;
    world.DeleteEntityByUUID(id);
    // The context holds one marker however many entities go, and none if nothing was deleted.
    world.ctx().emplace<MaterialDeleted>();
  }
}

void ForgetUnusedImages(const World& world) {
  const auto cache = GetImageCache(world);
  // A set, because one key may turn up in several of the three caches.
  std::set<util::Path> unused;
  const auto add = [&](const util::Path& key, const auto&) { unused.insert(key); };
  cache->byte_cache->ForEach(add);
  cache->float_cache->ForEach(add);
  cache->half_cache->ForEach(add);

  for (const auto& [id, image] : world.view<const ImageData>().each()) {
    unused.erase(image.GetCacheKey());
    // A disk image may be cached under its plain path as well as under its cache key, so both are
    // kept.
    if (const auto* disk = std::get_if<DiskImageRef>(&image.source)) unused.erase(disk->disk_path);
  }
  for (const util::Path& key : unused) cache->Put(key, std::monostate());
}

}  // namespace world
