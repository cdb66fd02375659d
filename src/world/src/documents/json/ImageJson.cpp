/*
 * Converts image references to and from JSON, for images on disk and embedded ones alike. Both
 * directions normalize the paths, and reading fills in missing keys from those that are present,
 * so that older documents still load.
 */
#include <optional>

#include "world/documents/Json.h"

namespace world {

void to_json(nlohmann::json& json, const ImageData& image) {
  ImageData normalized;
  // The paths are normalized in a copy, as the image itself is const.
  normalized.source = image.source;
  NormalizeImageDataPaths(normalized);

  const auto* disk = std::get_if<DiskImageRef>(&normalized.source);
  const ImageSource source = disk ? ImageSource::kDisk : std::get<EmbeddedImageRef>(normalized.source).source;
  const util::Path& cache_key = normalized.GetCacheKey();
  // "path" is written for both kinds: the disk path, or the cache key of an embedded image.
  json = {{"cache_key", cache_key}, {"source", source}, {"path", disk ? disk->disk_path : cache_key}};
  if (disk) json["disk_path"] = disk->disk_path;
  if (image.dimensions_mm) json["dimensions_mm"] = *image.dimensions_mm;
}

void from_json(const nlohmann::json& json, ImageData& image) {
  const auto find_path = [&](const char* key) {
    const auto found = json.is_object() ? json.find(key) : json.end();
    return found == json.end() ? std::nullopt : std::optional(found->get<util::Path>());
  };
  // The oldest documents know only "path".
  const auto path = find_path("path");
  const auto disk_path = find_path("disk_path");
  // Falls back to "path", then to an empty path.
  const util::Path cache_key = find_path("cache_key").value_or(path.value_or(util::Path()));
  const auto source =
      json.is_object() && json.contains("source") ? json["source"].get<ImageSource>() : ImageSource::kNone;

  image = {};
  if (source == ImageSource::kDisk) {
    // "path" goes before "disk_path", and the cache key comes last. With only "path" set to
    // "a.png", both members become "a.png".
    image.source = DiskImageRef{cache_key, path ? *path : disk_path.value_or(cache_key)};
  } else {
    // Also taken when "source" is missing, which leaves kNone as the source.
    image.source = EmbeddedImageRef{cache_key, source};
  }
  if (json.is_object() && json.contains("dimensions_mm")) json["dimensions_mm"].get_to(image.dimensions_mm.emplace());
  NormalizeImageDataPaths(image);
}

}  // namespace world
