/*
 * Fills in the pixels of the world's images that have none yet. `LoadImages` gathers them, gives
 * each to a job on a thread pool, waits for the jobs and logs the images that stayed empty. `Load`
 * runs on the workers and tries the disk path first, then the cache, then the loader with the key.
 */
#include "world/images/LoadImages.h"

#include <spdlog/spdlog.h>

#include <BS_thread_pool.hpp>
#include <algorithm>
#include <future>
#include <thread>
#include <vector>

#include "imaging/ImageCache.h"
#include "imaging/ImageLoader.h"
#include "logging/Check.h"
#include "world/World.h"
#include "world/images/ImageData.h"

namespace world {

namespace {

bool HasPixels(const imaging::ImageVariant& image) { return !std::holds_alternative<std::monostate>(image); }

util::Path GetDiskPath(const ImageData& image) {
  const auto* disk = std::get_if<DiskImageRef>(&image.source);
  return disk ? disk->disk_path : util::Path();
}

imaging::ImageVariant Load(const ImageData& image, const std::shared_ptr<imaging::AggregateImageCache>& cache) {
  const imaging::ImageLoader loader(cache);
  const util::Path& key = image.GetCacheKey();
  const util::Path disk_path = GetDiskPath(image);
  // When both paths are the same, the steps for the key below do all the work.
  if (!disk_path.IsEmpty() && disk_path != key) {
    auto loaded = loader.LoadFromCacheOrDisk(disk_path);
    if (HasPixels(loaded)) {
      // The scene may know a file by the name that it had elsewhere. In a copied folder that is another file's, which
      // may also come back later.
      if (!key.ExistsAsFile()) {
        cache->Put(key, loaded);
        cache->RememberFile(key, {});
      }
      return loaded;
    }
  }

  // Cached pixels are taken only while the file behind the key counts as unchanged.
  if (!cache->HasFileChanged(key)) {
    if (auto cached = cache->Get(key); HasPixels(cached)) return cached;
  }
  return loader.LoadFromCacheOrDisk(key);
}

}  // namespace

void LoadImages(World& world, const std::shared_ptr<imaging::AggregateImageCache>& image_cache) {
  CHECK(image_cache != nullptr, "");

  // These point into the world's storage, so no image may be removed before the jobs are done.
  std::vector<ImageData*> images;
  for (const auto& [id, image] : world.view<ImageData>().each()) {
    if (!HasPixels(image.image)) images.push_back(&image);
  }
  if (images.empty()) return;

  // Each job writes to an image of its own.
  BS::thread_pool workers(std::min<std::size_t>(images.size(), std::thread::hardware_concurrency()));
  std::vector<std::future<void>> jobs;
  for (ImageData* image : images) {
    // The image pointer is captured by value, because the loop variable changes while jobs wait.
    // The cache can be captured by reference, because this method outlives the jobs.
    jobs.push_back(workers.submit_task([image, &image_cache] { image->image = Load(*image, image_cache); }));
  }
  for (std::size_t i = 0; i < images.size(); ++i) {
    // Waits for the job and rethrows what it threw; only after this may the image be read here.
    jobs[i].get();
    if (HasPixels(images[i]->image)) continue;
    spdlog::error("Failed to load image: cache_key='{}' disk_path='{}'", images[i]->GetCacheKey(),
                  GetDiskPath(*images[i]));
  }
}

}  // namespace world
