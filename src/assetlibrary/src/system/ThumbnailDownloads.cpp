#include "system/ThumbnailDownloads.h"

#include <spdlog/spdlog.h>

#include <optional>
#include <stdexcept>
#include <utility>

#include "imaging/ImageCache.h"
#include "imaging/ImageLoader.h"
#include "thumbnails/ImTextureCache.h"
#include "util/Files.h"
#include "world/World.h"
#include "world/systems/TaskSystem.h"

namespace asslib {

namespace {

using LoadedImage = imaging::ImageLoader::LoadedImage;

constexpr std::chrono::seconds kRetryDelay{30};

std::optional<LoadedImage> LoadOrDiscard(const ResolvableFile& file) {
  if (!file.IsAvailableAsLocalFile()) return std::nullopt;
  // Browsing must not fill the cache of the scene's images.
  const imaging::ImageLoader loader(imaging::AggregateImageCache::MakeNullCache());
  LoadedImage image = loader.LoadLdrFromDisk(file.GetLocalPath());
  if (image.error.empty() && image.pixels) return image;

  // A pack that has lost its thumbnail would no longer be listed.
  if (dynamic_cast<const DownloadableFile*>(&file) && !util::DeleteFile(file.GetLocalPath())) {
    spdlog::warn("Could not delete {}", file.GetLocalPath());
  }
  return std::nullopt;
}

LoadedImage LoadThumbnail(const std::string& id, const ResolvableFile& file, std::stop_token stop) {
  std::optional<LoadedImage> image = LoadOrDiscard(file);
  if (!image) {
    spdlog::debug("Start thumbnail download for asset '{}'", id);
    file.Resolve(stop);
    image = LoadOrDiscard(file);
  }
  if (!image) throw std::runtime_error(fmt::format("Failed to load image '{}' from disk", file.GetLocalPath()));
  spdlog::debug("Thumbnail for asset '{}' downloaded successfully", id);
  return std::move(*image);
}

}  // namespace

void ThumbnailDownloads::Request(world::World& world, const Asset& asset) {
  const std::string& id = asset.GetId();
  if (const auto retry = retry_times_.find(id); retry != retry_times_.end() && Clock::now() < retry->second) return;
  if (!running_.insert(id).second) return;

  const auto image = std::make_shared<LoadedImage>();
  world::TaskSpec spec;
  spec.name = fmt::format("Download thumbnail for '{}'", asset.GetName());
  spec.cancellable_work = [id, file = asset.GetThumbnail(), image](std::stop_token stop) {
    if (!stop.stop_requested()) *image = LoadThumbnail(id, *file, stop);
  };
  spec.on_success = [this, &world, id, image] {
    spdlog::debug("Caching thumbnail for asset '{}'", id);
    running_.erase(id);
    auto* textures = world.ctx().find<thumbnails::ImTextureCache>();
    if (textures && !textures->AddFromLoadedImage(id, *image)) Fail(id, "The GPU refused the image");
  };
  spec.on_failure = [this, id](const std::string& error) { Fail(id, error); };
  world.ctx().get<world::TaskSystemRef>().SubmitTask(spec);
}

void ThumbnailDownloads::Fail(const std::string& id, const std::string& error) {
  spdlog::error("Failed to download thumbnail for asset '{}': {}", id, error);
  running_.erase(id);
  retry_times_[id] = Clock::now() + kRetryDelay;
}

}  // namespace asslib
