#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>

#include "imaging/Image.h"
#include "util/Path.h"

namespace imaging {

// Decoded images by path. Paths are compared as they are written: two spellings of one file are two entries.
template <typename ImageT>
class ImageCache {
 public:
  using ImagePtr = std::shared_ptr<const ImageT>;
  using Visitor = std::function<void(const util::Path&, const ImagePtr&)>;

  virtual ~ImageCache() = default;

  virtual ImagePtr Get(const util::Path& path) const = 0;
  // True when the path is new, false when its image was replaced.
  virtual bool Put(const util::Path& path, ImagePtr image) = 0;
  virtual bool Contains(const util::Path& path) const = 0;
  virtual std::size_t Size() const = 0;
  // Visits the entries in ascending order of path. The visitor must not call back into the cache.
  virtual void ForEach(const Visitor& visit) const = 0;
  virtual void Remove(const util::Path& path) = 0;
};

// Keeps every image until the cache itself goes.
template <typename ImageT>
class SimpleImageCache final : public ImageCache<ImageT> {
 public:
  using typename ImageCache<ImageT>::ImagePtr;
  using typename ImageCache<ImageT>::Visitor;

  ImagePtr Get(const util::Path& path) const override;
  bool Put(const util::Path& path, ImagePtr image) override;
  bool Contains(const util::Path& path) const override;
  std::size_t Size() const override;
  void ForEach(const Visitor& visit) const override;
  void Remove(const util::Path& path) override;

 private:
  std::map<util::Path, ImagePtr> images_;
  mutable std::mutex mutex_;
};

// Keeps nothing, for images that are decoded anew each time.
template <typename ImageT>
class NullImageCache final : public ImageCache<ImageT> {
 public:
  using typename ImageCache<ImageT>::ImagePtr;
  using typename ImageCache<ImageT>::Visitor;

  ImagePtr Get(const util::Path&) const override { return nullptr; }
  bool Put(const util::Path&, ImagePtr) override { return true; }
  bool Contains(const util::Path&) const override { return false; }
  std::size_t Size() const override { return 0; }
  void ForEach(const Visitor&) const override {}
  void Remove(const util::Path&) override {}
};

// Tells one state of a file from the next.
struct FileStamp {
  std::uintmax_t size = 0;
  std::filesystem::file_time_type modified;

  // Nothing when the path names no regular file.
  static std::optional<FileStamp> Of(const util::Path& path);
  bool operator==(const FileStamp&) const = default;
};

// One cache for each depth. The application makes one aggregate, and everything that loads images shares it.
class AggregateImageCache {
 public:
  AggregateImageCache(std::shared_ptr<ImageCache<Image<unsigned char>>> byte_cache,
                      std::shared_ptr<ImageCache<Image<float>>> float_cache,
                      std::shared_ptr<ImageCache<Image<unsigned short>>> half_cache);

  static std::shared_ptr<AggregateImageCache> MakeCache();
  static std::shared_ptr<AggregateImageCache> MakeNullCache();

  // Looks for a byte image first, then for a float and a half one.
  ImageVariant Get(const util::Path& path) const;
  // Takes the place of what the path stood for, in whichever depth.
  void Put(const util::Path& path, const ImageVariant& image);

  // Whether the file is no longer the one that was read into the cache. False for images that came from elsewhere, and
  // for files that are gone.
  bool HasFileChanged(const util::Path& path) const;
  void RememberFile(const util::Path& path, FileStamp stamp);

  std::shared_ptr<ImageCache<Image<unsigned char>>> byte_cache;
  std::shared_ptr<ImageCache<Image<float>>> float_cache;
  std::shared_ptr<ImageCache<Image<unsigned short>>> half_cache;

 private:
  std::map<util::Path, FileStamp> file_stamps_;
  mutable std::mutex file_stamps_mutex_;
};

extern template class SimpleImageCache<Image<unsigned char>>;
extern template class SimpleImageCache<Image<float>>;
extern template class SimpleImageCache<Image<unsigned short>>;

}  // namespace imaging
