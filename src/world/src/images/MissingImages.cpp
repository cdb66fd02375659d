/*
 * Finds image files that are gone or unreadable, replaces references to absent ones by an image
 * with the same key that the world has from elsewhere, and notifies the user.
 * `GetMissingImageFiles` counts an image without pixels as missing, so it gives a useful answer
 * only after `LoadImages`. `UseAvailableImagesForAbsentFiles` looks at the files alone and needs
 * no pixels.
 */
#include "world/images/MissingImages.h"

#include <spdlog/spdlog.h>

#include <map>
#include <utility>

#include "world/World.h"
#include "world/app/Notifications.h"
#include "world/images/ImageData.h"

namespace world {

namespace {

// The reference of an image that is read from a file; null for others.
const DiskImageRef* GetFile(const ImageData& image) {
  const auto* disk = std::get_if<DiskImageRef>(&image.source);
  return disk && !disk->disk_path.IsEmpty() ? disk : nullptr;
}

}  // namespace

std::vector<MissingImageFile> GetMissingImageFiles(const World& world) {
  struct File {
    MissingImageFile record;
    bool is_missing = false;
  };
  // One record for each disk path, however many images use it, sorted by the text of the path.
  std::map<std::string, File> files;
  for (const auto& [id, image] : world.view<ImageData>().each()) {
    const DiskImageRef* disk = GetFile(image);
    if (!disk) continue;

    const auto [entry, is_new] = files.try_emplace(disk->disk_path.ToString());
    File& file = entry->second;
    // The disk is asked once for each path, and the record keeps the key of the first image found
    // with it.
    if (is_new) {
      file.record = {disk->disk_path, disk->path, {}};
      file.is_missing = !disk->disk_path.ExistsAsFile();
    }
    // A file can be there and still not be readable as an image.
    if (std::holds_alternative<std::monostate>(image.image)) file.is_missing = true;
    file.record.image_ids.push_back(world.get<util::UUID>(id));
  }

  std::vector<MissingImageFile> missing;
  for (auto& [path, file] : files) {
    if (file.is_missing) missing.push_back(std::move(file.record));
  }
  return missing;
}

std::size_t UseAvailableImagesForAbsentFiles(World& world) {
  std::map<util::Path, decltype(ImageData::source)> available;
  std::vector<Entity> absent;
  for (const auto& [id, image] : world.view<ImageData>().each()) {
    const auto* disk = std::get_if<DiskImageRef>(&image.source);
    if (!disk || disk->disk_path.ExistsAsFile()) {
      // Embedded images and files that exist can stand in for others with the same key. `emplace`
      // keeps the first one found for a key.
      available.emplace(image.GetCacheKey(), image.source);
    } else if (!disk->disk_path.IsEmpty()) {
      absent.push_back(world.GetEntity(id));
    }
  }

  std::size_t count = 0;
  // This needs a second pass, since a replacement may come later in the view than the absent
  // image.
  for (Entity entity : absent) {
    auto& image = entity.Get<ImageData>();
    const auto found = available.find(image.GetCacheKey());
    if (found == available.end()) continue;

    // Logged before the source is replaced, as the old path is lost then. `GetFile` isn't null
    // here, because the list holds only images with a disk path.
    spdlog::info("Image file '{}' is absent, using the image of the model instead.", GetFile(image)->disk_path);
    image.source = found->second;
    entity.MarkDirty();
    ++count;
  }
  return count;
}

void DisplayMissingImageFilesNotification(World& world, std::size_t count) {
  if (count == 0) return;

  DisplayNotification(
      world,
      {.severity = NotificationSeverity::kWarning,
       .message = fmt::format("{} missing image file{} in this scene.", count, count == 1 ? "" : "s"),
       .action = NotificationAction{.label = "Review files", .code = NotificationActionCode::kReviewMissingFiles}});
}

}  // namespace world
