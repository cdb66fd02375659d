#pragma once

#include <memory>

#include "imaging/Image.h"
#include "util/Path.h"

namespace imaging {

// Writes images in their own row order, the top row first. The extension of the path chooses the format. Failures are
// logged and reported by the result; a file that was there before is then unharmed.
class ImageWriter {
 public:
  bool WriteByteImageToDisk(const util::Path& path, const std::shared_ptr<const Image<unsigned char>>& image) const;
  bool WriteFloatImageToDisk(const util::Path& path, const std::shared_ptr<const Image<float>>& image) const;
};

}  // namespace imaging
