#pragma once

#include <OpenImageIO/imageio.h>

#include <cstdint>
#include <string>
#include <vector>

#include "imaging/ImageOutput.h"
#include "util/Path.h"

namespace imaging {

// The attribute that says: colours are not multiplied by alpha.
inline constexpr char kHasStraightAlpha[] = "oiio:UnassociatedAlpha";

// Where the pixels lie and how far apart; they are of the type that the ImageSpec names.
struct PixelRun {
  const void* data = nullptr;
  OIIO::stride_t pixel_stride = OIIO::AutoStride;
  OIIO::stride_t row_stride = OIIO::AutoStride;
};

struct EncodedImage {
  enum class Step { kCreate, kOpen, kWrite, kDone };

  std::vector<std::uint8_t> bytes;
  // The step that failed, with the reason.
  Step failed_at = Step::kDone;
  std::string error;
};

// Encodes a picture in memory: the file writers of the image library don't notice a full disk. The extension of `name`
// chooses the format.
EncodedImage EncodeImage(const std::string& name, const OIIO::ImageSpec& spec, PixelRun pixels);

// Encodes the picture and puts it in place of the file `path`. `write_error` is the message for pixels or bytes that
// can't be written, with a place for the path and one for the reason.
WriteResult WriteImageFile(const util::Path& path, const OIIO::ImageSpec& spec, PixelRun pixels,
                           const char* write_error);

}  // namespace imaging
