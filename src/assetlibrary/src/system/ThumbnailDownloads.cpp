/*
 * Turns requests for thumbnails into background tasks and puts the loaded images into the
 * ImTextureCache. Request only queues an asset, or renews the time of one that is queued or
 * running. Start drops stale entries and passes what the limit allows to Submit, which moves them
 * to running_. The callbacks of the task take them out again, and Fail sets a time before which
 * Request ignores the id. Nothing here is locked, so the callbacks have to run on the thread that
 * calls Request and Start.
 */
#include "system/ThumbnailDownloads.h"

#include <spdlog/spdlog.h>

#include <algorithm>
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

// Without this pause a thumbnail that fails would be queued again at its next request.
constexpr std::chrono::seconds kRetryDelay{30};
constexpr std::chrono::seconds kForgottenAfter{1};
// Counts remote downloads only; reads from the disk are not limited.
constexpr std::size_t kMostDownloads = 2;

constexpr int kLargestSide = 2048;  // a few kilobytes of PNG can hold any number of equal pixels

std::optional<LoadedImage> LoadOrDiscard(const ResolvableFile& file) {
  if (!file.IsAvailableAsLocalFile()) return std::nullopt;
  // Browsing must not fill the cache of the scene's images.
  const imaging::ImageLoader loader(imaging::AggregateImageCache::MakeNullCache());
  LoadedImage image = loader.LoadLdrFromDisk(file.GetLocalPath(), kLargestSide);
  if (image.error.empty() && image.pixels) return image;

  // A pack that has lost its thumbnail would no longer be listed.
  if (dynamic_cast<const DownloadableFile*>(&file) && !util::DeleteFile(file.GetLocalPath())) {
    spdlog::warn("Could not delete {}", file.GetLocalPath());
  }
  return std::nullopt;
}

// Tries the disk, then Resolve and the disk once more. A file that is there but unreadable thus
// gets a second chance before the exception ends the work.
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

void ThumbnailDownloads::Request(const AssetPtr& asset) {
  const std::string& id = asset->GetId();
  const Clock::time_point now = Clock::now();
  if (const auto retry = retry_times_.find(id); retry != retry_times_.end() && now < retry->second) return;

  if (const auto running = running_.find(id); running != running_.end()) {
    running->second.last_request = now;
    return;
  }
  const auto waiting = std::ranges::find(waiting_, id, [](const Download& d) { return d.asset->GetId(); });
  if (waiting == waiting_.end()) {
    waiting_.push_back({asset, now});
  } else {
    // The entry keeps its place, so the order is that of the first requests, not of the latest.
    waiting->last_request = now;
  }
}

void ThumbnailDownloads::Start(world::World& world) {
  const auto is_forgotten = [now = Clock::now()](const Download& download) {
    return now - download.last_request > kForgottenAfter;
  };
  std::erase_if(waiting_, is_forgotten);
  // With nothing waiting there is no need to make room, so stale downloads may run to their end.
  if (waiting_.empty()) return;

  std::size_t remote_count = 0;
  for (const auto& [id, download] : running_) {
    if (!download.is_remote) continue;
    ++remote_count;
    // A cancelled download still counts towards the limit until its callback removes it from
    // running_.
    if (is_forgotten(download)) download.task.RequestCancellation();
  }
  // Going backwards serves the newest first, and erasing moves only entries already visited. With
  // A, B and C waiting, all remote, and none running, C and B are submitted and A stays.
  for (std::size_t i = waiting_.size(); i-- > 0;) {
    Download& download = waiting_[i];
    // Checked anew each time, as the file may have reached the disk while the entry waited.
    download.is_remote = !download.asset->GetThumbnail()->IsAvailableAsLocalFile();
    // Goes on instead of stopping, because older entries may be local.
    if (download.is_remote && remote_count >= kMostDownloads) continue;
    if (download.is_remote) ++remote_count;
    Submit(world, download);
    waiting_.erase(waiting_.begin() + static_cast<std::ptrdiff_t>(i));
  }
}

void ThumbnailDownloads::Submit(world::World& world, Download& download) {
  // A copy, since the download is moved into running_ below and the callbacks use the id after its
  // entry is gone.
  const std::string id = download.asset->GetId();
  // Shared by both closures: the work fills it, and on_success reads it afterwards.
  const auto image = std::make_shared<LoadedImage>();
  world::TaskSpec spec;
  spec.name = fmt::format("Download thumbnail for '{}'", download.asset->GetName());
  spec.cancellable_work = [id, file = download.asset->GetThumbnail(), image](std::stop_token stop) {
    if (!stop.stop_requested()) *image = LoadThumbnail(id, *file, stop);
  };
  // Holds this object and the world by pointer and reference, so both must outlive the task.
  spec.on_success = [this, &world, id, image] {
    spdlog::debug("Caching thumbnail for asset '{}'", id);
    running_.erase(id);
    auto* textures = world.ctx().find<thumbnails::ImTextureCache>();
    if (textures && !textures->AddReplaceable(id, *image)) Fail(id, "The GPU refused the image");
  };
  spec.on_failure = [this, id](const std::string& error) { Fail(id, error); };
  download.task = world.ctx().get<world::TaskSystemRef>().SubmitTask(spec);
  // Leaves a moved-from entry in waiting_, which Start erases right after.
  running_.insert_or_assign(id, std::move(download));
}

void ThumbnailDownloads::Fail(const std::string& id, const std::string& error) {
  // Extracting removes the entry but keeps its task handle for the check below. After on_success
  // the node is empty, so a refused image goes on to the log and the retry time.
  const auto running = running_.extract(id);
  // It may be wanted again at any time.
  if (running && running.mapped().task.IsCancellationRequested()) return;
  spdlog::error("Failed to download thumbnail for asset '{}': {}", id, error);
  retry_times_[id] = Clock::now() + kRetryDelay;
}

}  // namespace asslib
