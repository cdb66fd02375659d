/*
 * Picks the one image file of an HDRI and, once it is on disk, makes it the environment of a scene
 * entity. ChooseFiles runs while the files are resolved and Configure after that. Both use the
 * empty suffix, which is how Configure finds what was chosen.
 */
#include "catalogs/PolyHavenHdri.h"

#include <spdlog/spdlog.h>

#include <nlohmann/json.hpp>

#include "catalogs/WebService.h"
#include "imaging/ImageLoader.h"
#include "world/World.h"
#include "world/images/ImageData.h"
#include "world/scene/Environment.h"

namespace asslib {

FileList PolyHavenHdri::ChooseFiles(const nlohmann::json& list) const {
  const nlohmann::json& hdri = GetMember(GetMember(list, "maps"), "hdri");
  CheckFileRecords(hdri, 2);
  // A list without backplates passes, as null has no members to check.
  CheckFileRecords(GetMember(list, "backplates"), 2);
  if (list.contains("tonemapped")) CheckFileRecords(list["tonemapped"], 0);
  return {ChooseFormat(hdri, "")};
}

bool PolyHavenHdri::Configure(world::World& world, world::Entity entity,
                              const std::shared_ptr<imaging::AggregateImageCache>& image_cache) const {
  // There is a value whenever resolving has succeeded, because ChooseFiles returns the file with
  // this suffix or throws.
  const util::Path path = FindFile("").value();
  const imaging::ImageVariant pixels = imaging::ImageLoader(image_cache).LoadFromCacheOrDisk(path);
  if (std::holds_alternative<std::monostate>(pixels)) {
    spdlog::error("Failed to load HDR image from disk: {}", path);
    return false;
  }

  const world::Entity image = world::CreateImageEntity(world, {pixels, world::DiskImageRef{path, path}, std::nullopt});
  if (auto* environment = entity.TryGet<world::EnvironmentData>()) {
    environment->type = world::EnvironmentType::kTexture;
    // The environment refers to the image by id, so the image entity has to exist first.
    environment->data.emplace<world::TextureEnvironment>().image_id = image.Get<util::UUID>();
    entity.MarkDirty();
  }
  return true;
}

}  // namespace asslib
