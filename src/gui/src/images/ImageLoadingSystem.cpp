/*
 * Loads image files in background tasks and gives the pixels to textures, environments and image
 * entities. OnUpdate turns request components into tasks. StartLoad marks the entity with a new
 * load id, the task reads into a result that it shares with the callbacks, and on success the
 * pixels are used only if the entity still has that id. The reading works with the cache and a
 * copy of the file reference, not with the world. QueueMissingImageFileReplacement takes the same
 * way by adding requests to image entities.
 */
#include "gui/ImageLoadingSystem.h"

#include <fmt/format.h>
#include <spdlog/spdlog.h>

#include <algorithm>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>

#include "images/NormalMapOwner.h"
#include "imaging/ImageCache.h"
#include "imaging/ImageLoader.h"
#include "thumbnails/Thumbnail.h"
#include "world/Find.h"
#include "world/World.h"
#include "world/app/Notifications.h"
#include "world/images/ImageCache.h"
#include "world/images/ImageData.h"
#include "world/images/ImageLoadRequest.h"
#include "world/images/MissingImages.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"
#include "world/materials/TextureInputs.h"
#include "world/scene/Environment.h"
#include "world/systems/TaskSystem.h"

namespace gui {
namespace {

using Cache = std::shared_ptr<imaging::AggregateImageCache>;
using LoadPixels = imaging::ImageVariant (*)(const Cache& cache, const world::DiskImageRef& file);
using UseImage = void (*)(world::World& world, world::Entity entity, const world::ImageData& image);

// Never returns an image without pixels. The exception leaves the task's work before the shared
// result is written.
imaging::ImageVariant Load(const Cache& cache, const world::DiskImageRef& file) {
  imaging::ImageVariant image = imaging::ImageLoader(cache).LoadFromCacheOrDisk(file.disk_path);
  if (std::holds_alternative<std::monostate>(image)) throw std::runtime_error("Failed to load image from disk");
  return image;
}

// Whatever the cache thinks of the file. It keeps the old pixels when there are no new ones.
imaging::ImageVariant Reload(const Cache& cache, const world::DiskImageRef& file) {
  const imaging::ImageVariant image = Load(imaging::AggregateImageCache::MakeNullCache(), file);
  cache->Put(file.disk_path, image);
  // If `path` is no file, the pixels are stored under it as well, so that a lookup by that name
  // doesn't find the old ones.
  if (!file.path.ExistsAsFile()) cache->Put(file.path, image);
  return image;
}

// The texture becomes one of the other image kind's defaults that shows a new image entity.
void ShowInTexture(world::World& world, world::Entity entity, const world::ImageData& image) {
  const util::UUID image_id = CreateImageEntity(world, image).Get<util::UUID>();
  auto& texture = entity.Get<world::Texture>();
  // A texture of single values gets a float image, any other an ordinary one. Init has to come
  // before std::get, which throws when the variant holds another kind.
  if (HasSingleValues(texture)) {
    texture.Init(world::TextureType::kFloatImage, world);
    std::get<world::FloatImageTexture>(texture.data).image_id = image_id;
  } else {
    texture.Init(world::TextureType::kImage, world);
    std::get<world::ImageTexture>(texture.data).image_id = image_id;
  }
  entity.MarkDirty();

  const auto* normal_map = entity.TryGet<NormalMapOwner>();
  // A texture made for a normal map also switches that map on in its material. If the owner is
  // gone or is no material, only the texture changes.
  const auto material = normal_map ? world.GetByUUID(normal_map->owner) : std::nullopt;
  if (!material || !material->Has<world::Material>()) return;
  material->Get<world::Material>().normal_map.enabled = true;
  material->MarkDirty();
}

void ShowInEnvironment(world::World& world, world::Entity entity, const world::ImageData& image) {
  // The old image is deleted while the environment's data still refers to it. Type and data are
  // then changed together, so that they agree.
  world::DeleteEnvironmentImage(world, entity);
  const util::UUID image_id = CreateImageEntity(world, image).Get<util::UUID>();
  auto& environment = entity.Get<world::EnvironmentData>();
  environment.type = world::EnvironmentType::kTexture;
  environment.data.emplace<world::TextureEnvironment>().image_id = image_id;
  entity.MarkDirty();
}

void ReplacePixels(world::World&, world::Entity entity, const world::ImageData& image) {
  auto& data = entity.Get<world::ImageData>();
  // Only pixels and source are taken over, and the entity stays the same, so whatever refers to it
  // by id shows the new picture. After a replacement the source names the new file.
  data.image = image.image;
  data.source = image.source;
  entity.MarkDirty();
  // The next one shows the new pixels.
  entity.Remove<thumbnails::Thumbnail>();
}

// The entity that a load was for. None when it is gone or was asked to show another file since.
std::optional<world::Entity> FinishLoad(world::World& world, util::UUID id, util::UUID load) {
  const auto entity = world.GetByUUID(id);
  const auto* newest = entity ? entity->TryGet<world::ImageLoadInProgress>() : nullptr;
  // If a second load begins before the first has ended, the first finds the other id and is turned
  // away without removing the mark. The newer one wins, whichever ends first.
  if (!newest || newest->load != load) return std::nullopt;
  entity->Remove<world::ImageLoadInProgress>();
  return entity;
}

// Reads the pixels of `image` in the background, and then hands it to `use` with the entity.
void StartLoad(world::World& world, world::Entity entity, const char* task_name, world::ImageData image,
               LoadPixels load_pixels, UseImage use) {
  const util::UUID id = entity.Get<util::UUID>();
  const util::UUID load;
  // Replaces the id of a load that is still running, whose result FinishLoad then rejects.
  entity.EmplaceOrReplace<world::ImageLoadInProgress>(load);
  // Copied before `image` is moved into the shared result.
  const auto file = std::get<world::DiskImageRef>(image.source);
  const auto result = std::make_shared<world::ImageData>(std::move(image));
  world.ctx().get<world::TaskSystemRef>().SubmitTask({
      .name = task_name,
      .work = [cache = world::GetImageCache(world), file, result,
               load_pixels] { result->image = load_pixels(cache, file); },
      .cancellable_work = {},
      .on_success =
          [&world, id, load, result, use, is_image = entity.Has<world::ImageData>()] {
            // A missing image entity is logged. For a texture or an environment that is gone, the
            // result is dropped without a word.
            if (is_image && !world.HasEntityUUID(id)) spdlog::error("Image entity no longer exists");
            // The entity is looked up by id, because it may have been deleted during the load. The
            // missing files are counted after this, so that a file just replaced no longer counts.
            if (const auto target = FinishLoad(world, id, load)) use(world, *target, *result);
            if (world::GetMissingImageFiles(world).empty())
              world.ctx().emplace<world::WithdrawMissingImageFilesNotifications>();
          },
      .on_failure =
          [&world, id, load, file](const std::string& error) {
            // An outdated load fails silently. For the newest one FinishLoad also removes the
            // mark, and the entity keeps what it showed before.
            if (!FinishLoad(world, id, load)) return;
            world::DisplayErrorNotification(world, fmt::format("Failed to load image '{}': {}", file.disk_path, error));
          },
  });
}

template <class Component>
void StartLoads(world::World& world, const char* task_name, UseImage use) {
  for (const entt::entity entity_id : world.view<const Component, const world::ImageLoadRequest>()) {
    const world::Entity entity = world.GetEntity(entity_id);
    // Copied, because the next line removes the component that holds it. EnTT allows removing a
    // component from the current entity during the iteration. An empty path only uses up the
    // request.
    const util::Path path = entity.Get<world::ImageLoadRequest>().path;
    entity.Remove<world::ImageLoadRequest>();
    if (!path.IsEmpty()) StartLoad(world, entity, task_name, {{}, world::DiskImageRef{path, path}, {}}, Load, use);
  }
}

void StartReloads(world::World& world) {
  for (const auto [entity, texture] : world.view<const world::Texture, const world::ReloadImageTexture>().each()) {
    const auto image = world::FindWith<world::ImageData>(world, GetTextureInputs(texture).image_id);
    // Only an image that came from a disk file can be read again.
    if (!image || !std::holds_alternative<world::DiskImageRef>(image->Get<world::ImageData>().source)) continue;
    // Textures that share an image start one load each, and the last one started is the one that
    // counts.
    StartLoad(world, *image, "Reload image", image->Get<world::ImageData>(), Reload, ReplacePixels);
  }
  // Cleared after the loop, including the requests of textures that were skipped.
  world.clear<world::ReloadImageTexture>();
}

}  // namespace

// Textures and environments get a new image entity for the loaded file, while image entities keep
// their identity and get new pixels.
void ImageLoadingSystem::OnUpdate(world::World& world) {
  StartLoads<world::Texture>(world, "Load image texture", ShowInTexture);
  StartLoads<world::EnvironmentData>(world, "Load HDRI", ShowInEnvironment);
  StartLoads<world::ImageData>(world, "Load image", ReplacePixels);
  StartReloads(world);
}

bool QueueMissingImageFileReplacement(world::World& world, const util::Path& missing, const util::Path& replacement) {
  if (!replacement.ExistsAsFile()) return false;

  // A local copy of the list, which has to outlive `file`, an iterator into it.
  const std::vector<world::MissingImageFile> files = world::GetMissingImageFiles(world);
  const auto file = std::ranges::find(files, missing, &world::MissingImageFile::disk_path);
  if (file == files.end()) return false;
  for (const util::UUID id : file->image_ids) {
    // A request that still waits on the image is replaced, so the newest choice counts. The result
    // true means that the file was found in the list, not that the replacement has loaded.
    if (const auto image = world.GetByUUID(id)) image->EmplaceOrReplace<world::ImageLoadRequest>(replacement);
  }
  return true;
}

}  // namespace gui
