/*
 * Confines a path to the folder if the scope asks for it, joins it to the folder, and returns the
 * file only if it exists and the image loader can load it.
 */
#include "documents/legacy/FilePathResolver.h"

#include "imaging/ImageLoader.h"
#include "world/images/ImagePaths.h"

namespace world {

std::optional<FilePathResolver::ResolvedFile> FilePathResolver::Resolve(
    const util::Path& path, const std::shared_ptr<imaging::AggregateImageCache>& cache) {
  const util::Path file = folder_ / Confine(path);
  if (!file.ExistsAsFile()) return std::nullopt;
  if (!imaging::ImageLoader(cache).CanLoad(file)) return std::nullopt;
  return ResolvedFile{file};
}

util::Path FilePathResolver::Confine(util::Path path) const {
  if (scope_ == ImageScope::kFolder) ConfineToFolder(folder_, path);
  return path;
}

}  // namespace world
