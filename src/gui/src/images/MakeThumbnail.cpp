/*
 * Turns an image of bytes or floats into a small 8-bit image in colour. MakeThumbnail shrinks
 * first, so that the later steps touch fewer pixels, then widens grey to RGB or RGBA; float images
 * finally go through a filmic curve and the conversion to sRGB. A null pointer from one step is
 * passed on and means that there is no thumbnail. Images that a step needn't change are handed on
 * as the same shared pointer, without a copy.
 */
#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

#include "gui/ThumbCreationSystem.h"
#include "imaging/LinearToLdrSrgb.h"
#include "imaging/ResizeImage.h"

namespace gui {
namespace {

using imaging::Image;
using Channels = imaging::PixelFormat::Channels;
template <class T>
using ImagePtr = std::shared_ptr<const Image<T>>;

constexpr int kMaxThumbnailSide = 512;  // pixels

// Keeps the proportions, and at least one pixel of a line.
cgmath::Size<int> GetThumbnailSize(const cgmath::Size<int>& size) {
  // 4096 x 1024 becomes 512 x 128. For 10000 x 4 the short side would be 4 * 512 / 10000 = 0,
  // which is raised to 1.
  const int longer = std::max(size.width, size.height);
  if (longer <= kMaxThumbnailSide) return size;
  // The product needs 64 bits: side * 512 leaves the range of an int from a side of 4194304 on.
  const auto shrink = [longer](std::int64_t side) {
    return static_cast<int>(std::max<std::int64_t>(side * kMaxThumbnailSide / longer, 1));
  };
  return {shrink(size.width), shrink(size.height)};
}

template <class T>
ImagePtr<T> Shrink(const ImagePtr<T>& image) {
  const cgmath::Size<int> size = GetThumbnailSize(image->GetSize());
  if (size == image->GetSize()) return image;
  return imaging::ResizeImage(image, size, {.filter_name = "box", .filter_width = 1});
}

// A copy with other channels: for each new one the number of the old one.
template <class T>
ImagePtr<T> TakeChannels(const Image<T>& image, const std::vector<int>& channels, Channels layout) {
  const cgmath::Size<int> size = image.GetSize();
  const std::size_t old_step = image.GetPixelFormat().GetNumChannels();
  // In bytes and without padding: 100 grey byte pixels that become RGB take 3 * 1 * 100 = 300. The
  // target can therefore be filled with one running pointer.
  const std::size_t stride = channels.size() * sizeof(T) * static_cast<std::size_t>(size.width);
  auto pixels = std::make_shared<std::vector<std::uint8_t>>(stride * static_cast<std::size_t>(size.height));
  auto* target = reinterpret_cast<T*>(pixels->data());
  for (int y = 0; y < size.height; ++y) {
    // The source may have padding after a row, so each row starts from the stride, which is in
    // bytes, while the pointer counts in T.
    const T* source = image.GetData() + static_cast<std::size_t>(y) * image.GetStride() / sizeof(T);
    for (int x = 0; x < size.width; ++x, source += old_step) {
      for (const int channel : channels) *target++ = source[channel];
    }
  }
  return std::make_shared<const Image<T>>(std::move(pixels), size, stride, layout);
}

// Colours, also for grey images. Null for a layout that no file has.
template <class T>
ImagePtr<T> ToColors(const ImagePtr<T>& image) {
  switch (image->GetPixelFormat().GetChannels()) {
    case Channels::kRGB:
    case Channels::kRGBA:
      return image;
    case Channels::kY:
      return TakeChannels(*image, {0, 0, 0}, Channels::kRGB);
    case Channels::kYA:
      // Grey 40 with alpha 255 becomes 40, 40, 40, 255. Alpha lands at index 3, where ToneMap
      // looks for it.
      return TakeChannels(*image, {0, 0, 0, 1}, Channels::kRGBA);
    case Channels::kABGR:
    case Channels::kAY:
    case Channels::kBGR:
    case Channels::kBGRA:
      return nullptr;
  }
  return nullptr;
}

// John Hable's filmic curve. It keeps detail in the lights, which environment images have most of.
float ApplyFilmicCurve(float x) {
  constexpr float kShoulder = 0.15f, kLinear = 0.5f, kLinearAngle = 0.1f;
  constexpr float kToe = 0.2f, kToeNumerator = 0.02f, kToeDenominator = 0.3f;
  return (x * (kShoulder * x + kLinearAngle * kLinear) + kToe * kToeNumerator) /
             (x * (kShoulder * x + kLinear) + kToe * kToeDenominator) -
         kToeNumerator / kToeDenominator;
}

ImagePtr<float> ToneMap(const Image<float>& image) {
  constexpr float kExposure = 2;
  // Dividing by this makes 11.2 the white point. With the exposure of 2, a value of 5.6 gives
  // exactly 1, and brighter ones are clamped. Black stays 0, as the curve subtracts its own value
  // at 0.
  const float white = ApplyFilmicCurve(11.2f);

  const std::size_t step = image.GetPixelFormat().GetNumChannels();
  // A copy, because the source is const and may be shared with others.
  auto pixels = std::make_shared<std::vector<std::uint8_t>>(*image.GetPixels());
  auto* values = reinterpret_cast<float*>(pixels->data());
  for (std::size_t i = 0; i < pixels->size() / sizeof(float); ++i) {
    // Never true with three channels, where the remainder is at most 2. The index runs over the
    // whole buffer, so a row must be a whole number of pixels long.
    const bool is_alpha = i % step == 3;
    // Very bright lights would turn into infinity divided by itself.
    const float value = std::min(values[i], 1e6f);
    values[i] = std::clamp(is_alpha ? value : ApplyFilmicCurve(kExposure * value) / white, 0.0f, 1.0f);
  }
  return std::make_shared<const Image<float>>(std::move(pixels), image.GetSize(), image.GetStride(),
                                              image.GetPixelFormat().GetChannels());
}

}  // namespace

std::shared_ptr<const Image<unsigned char>> MakeThumbnail(const imaging::ImageVariant& image) {
  if (const auto* bytes = std::get_if<ImagePtr<unsigned char>>(&image)) {
    const ImagePtr<unsigned char> small = Shrink(*bytes);
    return small ? ToColors(small) : nullptr;
  }
  if (const auto* floats = std::get_if<ImagePtr<float>>(&image)) {
    const ImagePtr<float> small = Shrink(*floats);
    const ImagePtr<float> colors = small ? ToColors(small) : nullptr;
    // The curve works on linear light, so it has to come before the conversion to sRGB.
    return colors ? imaging::LinearToLdrSrgb(ToneMap(*colors)) : nullptr;
  }
  return nullptr;
}

}  // namespace gui
