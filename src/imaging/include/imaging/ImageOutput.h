#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "cgmath/Tuple.h"
#include "util/Path.h"

namespace imaging {

enum class EncodedImageFormat : std::int32_t { kPng = 0, kJpeg = 1 };

struct EncodeRgba8Options {
  EncodedImageFormat format = EncodedImageFormat::kPng;
  // Of JPEG files, 1 to 100.
  std::int32_t quality = 90;
};

// Whether a picture is in its file, and if not, why.
struct WriteResult {
  std::string error;

  operator bool() const { return error.empty(); }
};

// Writes pixels as they come back from the GPU: packed rows, the bottom one first. The pictures have their top row
// first. Failures are logged and reported by the result; a file that was there before is then unharmed.
class ImageOutput {
 public:
  virtual ~ImageOutput() = default;

  virtual WriteResult SaveRgba16AsExr(const util::Path& path, std::span<const cgmath::Tuple4<unsigned short>> pixels,
                                      int width, int height) const;
  virtual WriteResult SaveRgba8AsPng(const util::Path& path, std::span<const cgmath::Tuple4<unsigned char>> pixels,
                                     int width, int height) const;

  // The encoded file, or nothing on failure. JPEG has no alpha.
  virtual std::vector<std::uint8_t> EncodeRgba8(std::span<const cgmath::Tuple4<unsigned char>> pixels, int width,
                                                int height, const EncodeRgba8Options& options) const;
};

}  // namespace imaging
