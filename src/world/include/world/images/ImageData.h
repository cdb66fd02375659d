#pragma once

#include <cstdint>
#include <optional>
#include <variant>

#include "cgmath/Tuple.h"
#include "imaging/Image.h"
#include "util/Path.h"
#include "world/EnumNames.h"
#include "world/Forward.h"

namespace world {

enum class ImageSource : std::uint32_t {
  kNone = 0,
  kDisk = 1,
  kSketchUp = 2,           // embedded in the host's model
  kSketchUpColorized = 3,  // embedded, and coloured by the host
};

constexpr auto GetEnumNames(ImageSource) {
  using enum ImageSource;
  return std::to_array<EnumName<ImageSource>>(
      {{kNone, "None"}, {kDisk, "Disk"}, {kSketchUp, "SketchUp"}, {kSketchUpColorized, "SketchUpColorized"}});
}

// Pixels that somebody put into the image cache under a key.
struct EmbeddedImageRef {
  util::Path cache_key;
  ImageSource source = ImageSource::kSketchUp;

  friend bool operator==(const EmbeddedImageRef&, const EmbeddedImageRef&) = default;
};

struct DiskImageRef {
  util::Path path;       // as the scene refers to it; also the key in the image cache
  util::Path disk_path;  // the file that is read

  friend bool operator==(const DiskImageRef&, const DiskImageRef&) = default;
};

// An image of the scene: where its pixels come from and, once loaded, the pixels.
struct ImageData {
  imaging::ImageVariant image;  // never saved
  std::variant<EmbeddedImageRef, DiskImageRef> source;
  std::optional<cgmath::Tuple2<int>> dimensions_mm;  // physical size, where the asset library knows it

  const util::Path& GetCacheKey() const;

  friend bool operator==(const ImageData&, const ImageData&) = default;
};

// An image without pixels that is known by a key.
ImageData MakeImageDataSource(const util::Path& key, ImageSource source);

// Fills the paths of a disk image from each other and turns older forms into the current one.
void NormalizeImageDataPaths(ImageData& image);

Entity CreateImageEntity(World& world, ImageData image);

}  // namespace world
