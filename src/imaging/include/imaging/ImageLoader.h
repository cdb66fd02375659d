#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "cgmath/Size.h"
#include "imaging/Image.h"
#include "imaging/ImageCache.h"
#include "imaging/PixelFormat.h"
#include "util/Path.h"

namespace imaging {

// Reads image files and encoded images in memory. A small value: copy it into whatever needs it, all copies share one
// cache. Any number of threads may load at once.
class ImageLoader {
 public:
  // One decoded picture, its top row first and tightly packed, as bytes or floats in the layout Y, YA, RGB or RGBA.
  // Colours are the file's own: loading doesn't multiply them by alpha.
  struct LoadedImage {
    PixelFormat format{PixelFormat::Channels::kRGBA, PixelFormat::ChannelDepth::kFloat};
    std::uint64_t size_in_bytes = 0;
    cgmath::Size<int> size{};
    std::uint64_t stride = 0;
    std::shared_ptr<std::vector<std::uint8_t>> pixels;
    std::optional<std::string> color_space;
    // Why nothing was read; the other fields mean nothing then.
    std::string error;
  };

  explicit ImageLoader(std::shared_ptr<AggregateImageCache> image_cache);

  static bool IsExr(const util::Path& path);
  static bool IsHdr(const util::Path& path);

  // These read the file each time. Integer files become bytes and floating-point files floats, ...
  LoadedImage LoadLdrFromDisk(const util::Path& path, std::optional<int> largest_side = {}) const;
  // ... everything becomes floats, ...
  LoadedImage LoadHdrFromDisk(const util::Path& path) const;
  // ... or floats with exactly four channels, found by their names.
  LoadedImage LoadExrFromDisk(const util::Path& path) const;

  // The name stands in for a file name: its extension hints at the format, and errors mention it.
  LoadedImage LoadLdrFromMemory(std::span<const std::uint8_t> bytes, std::string_view name) const;

  // The cached image, or the file's, which is cached then; a file that has changed since is read anew. Empty when
  // nothing can be loaded.
  ImageVariant LoadFromCacheOrDisk(const util::Path& path) const;

  // Whether there is an image to load. Reads no pixels, so a file that is damaged further on passes.
  bool CanLoad(const util::Path& path) const;

 private:
  std::shared_ptr<AggregateImageCache> image_cache_;
};

// An immutable image over the record's pixels, which are shared, not copied. Empty for a failed load.
ImageVariant ToImage(const ImageLoader::LoadedImage& loaded);

}  // namespace imaging
