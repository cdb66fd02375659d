#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

#include "cgmath/Size.h"
#include "imaging/PixelFormat.h"

namespace imaging {

template <typename T>
inline constexpr auto kChannelDepthOf = std::is_same_v<T, unsigned char>    ? PixelFormat::ChannelDepth::kByte
                                        : std::is_same_v<T, unsigned short> ? PixelFormat::ChannelDepth::kHalf
                                                                            : PixelFormat::ChannelDepth::kFloat;

// An immutable picture in main memory. Elements are bytes, half-float words (unsigned short) or floats; the channels of
// a pixel are interleaved. Images are handed around as std::shared_ptr<const Image<T>>, and any thread may read them.
// Files and thumbnails hold the top row first, renders the bottom row first.
template <typename T>
class Image {
  static_assert(std::is_same_v<T, unsigned char> || std::is_same_v<T, unsigned short> || std::is_same_v<T, float>);

 public:
  // `stride` is the number of bytes from one row to the next.
  Image(std::shared_ptr<std::vector<std::uint8_t>> pixels, cgmath::Size<int> size, std::size_t stride,
        PixelFormat::Channels channels, std::optional<std::string> color_space = std::nullopt)
      : format_(channels, kChannelDepthOf<T>),
        pixels_(std::move(pixels)),
        data_(pixels_ ? reinterpret_cast<const T*>(pixels_->data()) : nullptr),
        size_(size),
        stride_(stride),
        color_space_(std::move(color_space)) {}

  const PixelFormat& GetPixelFormat() const { return format_; }
  const cgmath::Size<int>& GetSize() const { return size_; }
  std::size_t GetStride() const { return stride_; }
  const T* GetData() const { return data_; }
  const std::shared_ptr<std::vector<std::uint8_t>>& GetPixels() const { return pixels_; }

  // The name that the source declared, "sRGB" or "Linear" for example.
  const std::optional<std::string>& GetColorSpace() const { return color_space_; }

 private:
  PixelFormat format_;
  std::shared_ptr<std::vector<std::uint8_t>> pixels_;
  const T* data_;
  cgmath::Size<int> size_;
  std::size_t stride_;
  std::optional<std::string> color_space_;
};

// An image of any depth, or none.
using ImageVariant =
    std::variant<std::monostate, std::shared_ptr<const Image<float>>, std::shared_ptr<const Image<unsigned char>>,
                 std::shared_ptr<const Image<unsigned short>>>;

}  // namespace imaging
