/*
 * Writes tightly packed pixels of four channels to an image file, or encodes them in memory as PNG
 * or JPEG. The pixels arrive with the bottom row first while image files begin at the top, so each
 * path checks the size, describes the image in an OIIO::ImageSpec and copies the rows in reverse
 * order before handing them on. Both save functions end in one template that derives the sample
 * type from the pixel type; the encoder has a path of its own because JPEG holds no alpha.
 */
#include "imaging/ImageOutput.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <cstddef>
#include <string>
#include <type_traits>

#include "EncodeImage.h"

namespace imaging {
namespace {

template <typename T>
using Pixels = std::span<const cgmath::Tuple4<T>>;

// The sides are tested first, so that a negative one never reaches the cast, where it would become
// huge. Surplus pixels are accepted.
bool HasSize(std::size_t num_pixels, int width, int height) {
  return width >= 1 && height >= 1 && num_pixels >= static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
}

template <typename T>
std::vector<cgmath::Tuple4<T>> TurnOver(Pixels<T> pixels, int width, int height) {
  // HasSize must hold for the arguments, or subspan would reach outside the pixels. With a height
  // of 3, row 0 of the result comes from row 2 of the source and row 1 stays in place.
  std::vector<cgmath::Tuple4<T>> result(static_cast<std::size_t>(width) * height);
  for (int row = 0; row < height; ++row) {
    const auto source = pixels.subspan(static_cast<std::size_t>(height - 1 - row) * width, width);
    std::ranges::copy(source, result.begin() + static_cast<std::ptrdiff_t>(row) * width);
  }
  return result;
}

template <typename T>
WriteResult SaveRgba(const util::Path& path, Pixels<T> pixels, int width, int height, const char* color_space) {
  if (!HasSize(pixels.size(), width, height)) {
    spdlog::error("Invalid image data for '{}'", path);
    return {"Invalid image data"};
  }

  // An unsigned short carries the bits of a half float here, not an integer.
  OIIO::ImageSpec spec(width, height, 4, std::is_same_v<T, unsigned char> ? OIIO::TypeUInt8 : OIIO::TypeHalf);
  spec.channelnames = {"R", "G", "B", "A"};
  spec.attribute("oiio:ColorSpace", color_space);
  const auto rows = TurnOver(pixels, width, height);
  return WriteImageFile(path, spec, {.data = rows.data()}, "Failed to write '{}': {}");
}

}  // namespace

WriteResult ImageOutput::SaveRgba16AsExr(const util::Path& path, Pixels<unsigned short> pixels, int width,
                                         int height) const {
  return SaveRgba(path, pixels, width, height, "Linear");
}

WriteResult ImageOutput::SaveRgba8AsPng(const util::Path& path, Pixels<unsigned char> pixels, int width,
                                        int height) const {
  return SaveRgba(path, pixels, width, height, "sRGB");
}

std::vector<std::uint8_t> ImageOutput::EncodeRgba8(Pixels<unsigned char> pixels, int width, int height,
                                                   const EncodeRgba8Options& options) const {
  // Stricter than the save functions: surplus pixels are refused too.
  if (!HasSize(pixels.size(), width, height) || pixels.size() != static_cast<std::size_t>(width) * height) {
    spdlog::error("Invalid image data to encode ({}x{}, {} pixels)", width, height, pixels.size());
    return {};
  }

  const bool is_jpeg = options.format == EncodedImageFormat::kJpeg;
  const char* name = is_jpeg ? "image.jpg" : "image.png";
  OIIO::ImageSpec spec(width, height, is_jpeg ? 3 : 4, OIIO::TypeUInt8);
  spec.attribute("oiio:ColorSpace", "sRGB");
  if (is_jpeg) spec.attribute("compression", "jpeg:" + std::to_string(std::clamp(options.quality, 1, 100)));

  // The stride makes JPEG take the first three bytes of each pixel.
  const auto rows = TurnOver(pixels, width, height);
  EncodedImage image = EncodeImage(name, spec, {.data = rows.data(), .pixel_stride = sizeof(rows[0])});
  switch (image.failed_at) {
    case EncodedImage::Step::kCreate:
      spdlog::error("Failed to create an image writer for {}: {}", name, image.error);
      break;
    case EncodedImage::Step::kOpen:
    case EncodedImage::Step::kWrite:
      spdlog::error("Failed to encode {}: {}", name, image.error);
      break;
    case EncodedImage::Step::kDone:
      break;
  }
  // A member of a local variable is not moved on return by itself; without the move the bytes
  // would be copied.
  return std::move(image.bytes);
}

}  // namespace imaging
