/*
 * Keeps loaded images by path, in one cache for each of three pixel types, together with stamps
 * that tell whether a file has changed since it was read. The aggregate sends an image to the
 * cache of its type and clears the path from the others. Each cache locks itself and the stamps
 * have a mutex of their own, so no lock covers an image and its stamp together. Callers store the
 * image and remember its stamp in separate calls.
 */
#include "imaging/ImageCache.h"

#include <system_error>
#include <utility>

namespace imaging {

template <typename ImageT>
auto SimpleImageCache<ImageT>::Get(const util::Path& path) const -> ImagePtr {
  const std::lock_guard lock(mutex_);
  const auto found = images_.find(path);
  return found != images_.end() ? found->second : nullptr;
}

// Replaces an image that is already there; true only if the path is new.
template <typename ImageT>
bool SimpleImageCache<ImageT>::Put(const util::Path& path, ImagePtr image) {
  const std::lock_guard lock(mutex_);
  return images_.insert_or_assign(path, std::move(image)).second;
}

template <typename ImageT>
bool SimpleImageCache<ImageT>::Contains(const util::Path& path) const {
  const std::lock_guard lock(mutex_);
  return images_.contains(path);
}

template <typename ImageT>
std::size_t SimpleImageCache<ImageT>::Size() const {
  const std::lock_guard lock(mutex_);
  return images_.size();
}

// The visitor runs under the lock: a slow one holds up other threads, and it must not add or
// remove entries, which would disturb the loop.
template <typename ImageT>
void SimpleImageCache<ImageT>::ForEach(const Visitor& visit) const {
  const std::lock_guard lock(mutex_);
  for (const auto& [path, image] : images_) visit(path, image);
}

template <typename ImageT>
void SimpleImageCache<ImageT>::Remove(const util::Path& path) {
  const std::lock_guard lock(mutex_);
  images_.erase(path);
}

// The template bodies are in this source file, so other files can link only against the types
// instantiated here.
template class SimpleImageCache<Image<unsigned char>>;
template class SimpleImageCache<Image<float>>;
template class SimpleImageCache<Image<unsigned short>>;

// Errors come back as codes, not exceptions, so a file that vanishes between two of these calls
// simply has no stamp.
std::optional<FileStamp> FileStamp::Of(const util::Path& path) {
  std::error_code error;
  if (!std::filesystem::is_regular_file(path, error)) return std::nullopt;

  FileStamp stamp;
  stamp.size = std::filesystem::file_size(path, error);
  if (error) return std::nullopt;
  stamp.modified = std::filesystem::last_write_time(path, error);
  if (error) return std::nullopt;
  return stamp;
}

AggregateImageCache::AggregateImageCache(std::shared_ptr<ImageCache<Image<unsigned char>>> byte_cache,
                                         std::shared_ptr<ImageCache<Image<float>>> float_cache,
                                         std::shared_ptr<ImageCache<Image<unsigned short>>> half_cache)
    : byte_cache(std::move(byte_cache)), float_cache(std::move(float_cache)), half_cache(std::move(half_cache)) {}

std::shared_ptr<AggregateImageCache> AggregateImageCache::MakeCache() {
  return std::make_shared<AggregateImageCache>(std::make_shared<SimpleImageCache<Image<unsigned char>>>(),
                                               std::make_shared<SimpleImageCache<Image<float>>>(),
                                               std::make_shared<SimpleImageCache<Image<unsigned short>>>());
}

std::shared_ptr<AggregateImageCache> AggregateImageCache::MakeNullCache() {
  return std::make_shared<AggregateImageCache>(std::make_shared<NullImageCache<Image<unsigned char>>>(),
                                               std::make_shared<NullImageCache<Image<float>>>(),
                                               std::make_shared<NullImageCache<Image<unsigned short>>>());
}

ImageVariant AggregateImageCache::Get(const util::Path& path) const {
  if (auto image = byte_cache->Get(path)) return image;
  if (auto image = float_cache->Get(path)) return image;
  if (auto image = half_cache->Get(path)) return image;
  return std::monostate();
}

// Leaves the path in one cache at most: when a float image follows a byte image, the byte entry is
// removed and the float one stored. An empty variant removes the path from all three. The caches
// are locked one after another, so another thread may briefly find the path in none or in two.
void AggregateImageCache::Put(const util::Path& path, const ImageVariant& image) {
  const auto put = [&]<class ImageT>(ImageCache<ImageT>& cache) {
    if (const auto* pixels = std::get_if<std::shared_ptr<const ImageT>>(&image)) {
      cache.Put(path, *pixels);
    } else {
      cache.Remove(path);
    }
  };
  put(*byte_cache);
  put(*float_cache);
  put(*half_cache);
}

// The stamp is copied under the lock and the disk is asked after its release, so slow storage
// doesn't block other threads. A path without a stamp counts as unchanged.
bool AggregateImageCache::HasFileChanged(const util::Path& path) const {
  std::optional<FileStamp> cached;
  {
    const std::lock_guard lock(file_stamps_mutex_);
    const auto found = file_stamps_.find(path);
    if (found == file_stamps_.end()) return false;
    cached = found->second;
  }
  const std::optional<FileStamp> present = FileStamp::Of(path);
  // A file that is gone has no present stamp and counts as unchanged, which keeps its cached image
  // in use.
  return present && present != cached;
}

// The caller supplies the stamp, since one taken here could already belong to a newer file than
// the cached pixels.
void AggregateImageCache::RememberFile(const util::Path& path, FileStamp stamp) {
  const std::lock_guard lock(file_stamps_mutex_);
  file_stamps_.insert_or_assign(path, stamp);
}

}  // namespace imaging
