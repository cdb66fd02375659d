/*
 * Tells under which key an image is cached, and brings its source, a file or an embedded image,
 * into a consistent form before an entity is made of it.
 */
#include "world/images/ImageData.h"

#include <utility>

#include "CreateEntityWith.h"

namespace world {

const util::Path& ImageData::GetCacheKey() const {
  const auto* disk = std::get_if<DiskImageRef>(&source);
  return disk ? disk->path : std::get<EmbeddedImageRef>(source).cache_key;
}

ImageData MakeImageDataSource(const util::Path& key, ImageSource source) {
  ImageData image;
  image.source = EmbeddedImageRef{key, source};
  return image;
}

void NormalizeImageDataPaths(ImageData& image) {
  if (auto* disk = std::get_if<DiskImageRef>(&image.source)) {
    // Either path stands in for the other; if both are empty, both stay so.
    if (disk->disk_path.IsEmpty()) disk->disk_path = disk->path;
    if (disk->path.IsEmpty()) disk->path = disk->disk_path;
    return;
  }

  auto& embedded = std::get<EmbeddedImageRef>(image.source);
  // An embedded reference marked as `kDisk` is turned into a file reference, with its key as both
  // paths.
  if (embedded.source == ImageSource::kDisk) {
    const util::Path path = embedded.cache_key;
    image.source = DiskImageRef{path, path};
  } else if (embedded.cache_key.IsEmpty()) {
    embedded.source = ImageSource::kNone;
  }
}

Entity CreateImageEntity(World& world, ImageData image) {
  NormalizeImageDataPaths(image);
  return CreateEntityWith(world, std::move(image));
}

}  // namespace world
