/*
 * Hands one decoded image to the render library in two steps, first its size and type, then its
 * pixels. Both steps go through VisitImage, which finds out the pixel type held and reports
 * failure when there is no usable image. The remaining methods give the image its identity: a
 * short name, a full key and a comparison with other loaders.
 */
#include "CachedImageLoader.h"

#include <spdlog/spdlog.h>

#include <cstdint>
#include <cstring>
#include <memory>
#include <type_traits>
#include <variant>

#include "imaging/Image.h"
#include "logging/Check.h"
#include "logging/Log.h"

namespace engine {

namespace {

// The byte size is that of tightly packed rows, as CopyRows writes them: 4 by 2 float pixels with
// 4 channels take 4 * 2 * 4 * 4 = 128 bytes.
template <class T>
void Describe(const imaging::Image<T>& image, ccl::ImageMetaData& metadata) {
  constexpr bool kFloat = std::is_same_v<T, float>;
  metadata.channels = image.GetPixelFormat().GetNumChannels();
  metadata.width = image.GetSize().width;
  metadata.height = image.GetSize().height;
  metadata.byte_size = metadata.width * metadata.height * metadata.channels * sizeof(T);
  if (metadata.channels == 1) {
    metadata.type = kFloat ? ccl::IMAGE_DATA_TYPE_FLOAT : ccl::IMAGE_DATA_TYPE_BYTE;
  } else {
    metadata.type = kFloat ? ccl::IMAGE_DATA_TYPE_FLOAT4 : ccl::IMAGE_DATA_TYPE_BYTE4;
  }
}

// Rows may be padded in the image; the library takes them without.
template <class T>
bool CopyRows(const imaging::Image<T>& image, FirstRow first_row, void* pixels, std::size_t pixels_size) {
  const std::size_t row_size = image.GetSize().width * image.GetPixelFormat().GetNumChannels() * sizeof(T);
  const std::size_t rows = image.GetSize().height;
  // Checked before the first write, so a buffer that is too small stays untouched.
  if (row_size * rows > pixels_size) return false;

  const auto* source = reinterpret_cast<const std::uint8_t*>(image.GetData());
  auto* target = static_cast<std::uint8_t*>(pixels);
  for (std::size_t y = 0; y < rows; ++y) {
    // With three rows and kBottom, target row 0 comes from source row 2 and target row 2 from
    // source row 0.
    const std::size_t source_y = first_row == FirstRow::kTop ? y : rows - 1 - y;
    // The target advances by the row size and the source by its stride. Rows of 3 bytes with a
    // stride of 4 are read at 0, 4 and 8 and written at 0, 3 and 6.
    std::memcpy(target + y * row_size, source + source_y * image.GetStride(), row_size);
  }
  return true;
}

// Calls `visit` with the image; false, with a message, if there is none.
template <class Visitor>
bool VisitImage(const world::ImageData& image_data, Visitor visit) {
  // `visit` is compiled for each pixel type that gets through, so it has to be generic.
  return std::visit(
      [&](const auto& image) {
        using T = std::decay_t<decltype(image)>;
        // Must be decided at compile time, since an empty state can't be dereferenced in the last
        // branch.
        if constexpr (std::is_same_v<T, std::monostate>) {
          // Whoever tried to load it has told why.
          Log::FileOnly()->error("Image is empty for cache_key: {}", image_data.GetCacheKey());
          return false;
        } else if constexpr (std::is_same_v<T, std::shared_ptr<const imaging::Image<unsigned short>>>) {
          // Describe takes whatever isn't float for bytes, so half pixels must not reach it.
          CHECK(false, "Didn't expect a half image.");
          return false;
        } else {
          return visit(*image);
        }
      },
      image_data.image);
}

}  // namespace

bool CachedImageLoader::load_metadata(const ccl::ImageDeviceFeatures&, ccl::ImageMetaData& metadata) {
  return VisitImage(image_data_, [&](const auto& image) {
    Describe(image, metadata);
    return true;
  });
}

bool CachedImageLoader::load_pixels(const ccl::ImageMetaData&, void* pixels, std::size_t pixels_size, bool) {
  // The size is worked out from the image again, not from the metadata passed in.
  return VisitImage(image_data_, [&](const auto& image) { return CopyRows(image, first_row_, pixels, pixels_size); });
}

std::string CachedImageLoader::name() const {
  const auto* disk = std::get_if<world::DiskImageRef>(&image_data_.source);
  // Only the last part of the path, so different images may share a name; osl_filepath gives the
  // whole key.
  return (disk ? disk->disk_path : image_data_.GetCacheKey()).GetFileName().ToString();
}

ccl::ustring CachedImageLoader::osl_filepath() const { return ccl::ustring(image_data_.GetCacheKey().ToString()); }

bool CachedImageLoader::equals(const ccl::ImageLoader& other) const {
  // Null for a loader of another class, which then counts as different.
  const auto* loader = dynamic_cast<const CachedImageLoader*>(&other);
  // The row order belongs to the identity, because the same image flipped yields other pixels.
  return loader && loader->image_data_ == image_data_ && loader->first_row_ == first_row_;
}

}  // namespace engine
