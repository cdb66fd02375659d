/*
 * Saves images of bytes as sRGB and images of floats as linear data, naming the channels after the
 * pixel format. Both public methods end in one template, which answers a null image or an
 * unsupported channel order with a log entry and false. Otherwise it describes the image's own
 * memory to WriteImageFile, without reordering rows or channels first.
 */
#include "imaging/ImageWriter.h"

#include <spdlog/spdlog.h>

#include <string>
#include <type_traits>
#include <vector>

#include "EncodeImage.h"

namespace imaging {
namespace {

// The names follow the order in memory, because OIIO assigns them to channels by position. A value
// outside the enumeration gives an empty list, which Write refuses.
std::vector<std::string> ChannelNames(PixelFormat::Channels channels) {
  switch (channels) {
    case PixelFormat::Channels::kABGR:
      return {"A", "B", "G", "R"};
    case PixelFormat::Channels::kAY:
      return {"A", "Y"};
    case PixelFormat::Channels::kBGR:
      return {"B", "G", "R"};
    case PixelFormat::Channels::kBGRA:
      return {"B", "G", "R", "A"};
    case PixelFormat::Channels::kRGB:
      return {"R", "G", "B"};
    case PixelFormat::Channels::kRGBA:
      return {"R", "G", "B", "A"};
    case PixelFormat::Channels::kY:
      return {"Y"};
    case PixelFormat::Channels::kYA:
      return {"Y", "A"};
  }
  return {};
}

template <typename T>
bool Write(const util::Path& path, const std::shared_ptr<const Image<T>>& image) {
  constexpr bool kHasBytes = std::is_same_v<T, unsigned char>;
  if (!image) {
    spdlog::error("Provided a null image to save at '{}'", path);
    return false;
  }

  // The formats for bytes know no order that begins with alpha.
  const PixelFormat::Channels channels = image->GetPixelFormat().GetChannels();
  const std::vector<std::string> names = ChannelNames(channels);
  // ABGR and AY are thus refused for bytes but pass for floats, since EXR identifies its channels
  // by name.
  if (names.empty() || (kHasBytes && names.front() == "A")) {
    spdlog::error("Pixel format '{}' is not supported for {} output", PixelFormat::ChannelsToString(channels),
                  kHasBytes ? "PNG" : "EXR");
    return false;
  }

  OIIO::ImageSpec spec(image->GetSize().width, image->GetSize().height, static_cast<int>(names.size()),
                       kHasBytes ? OIIO::TypeUInt8 : OIIO::TypeFloat);
  spec.channelnames = names;
  spec.attribute("oiio:ColorSpace", kHasBytes ? "sRGB" : "Linear");
  // The row stride comes from the image instead of being computed from the width, so rows with
  // padding are described correctly.
  const PixelRun pixels{.data = image->GetData(), .row_stride = static_cast<OIIO::stride_t>(image->GetStride())};
  return WriteImageFile(path, spec, pixels, "Failed to write image '{}': {}");
}

}  // namespace

bool ImageWriter::WriteByteImageToDisk(const util::Path& path,
                                       const std::shared_ptr<const Image<unsigned char>>& image) const {
  return Write(path, image);
}

bool ImageWriter::WriteFloatImageToDisk(const util::Path& path,
                                        const std::shared_ptr<const Image<float>>& image) const {
  return Write(path, image);
}

}  // namespace imaging
