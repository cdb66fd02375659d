#include "imaging/ImageWriter.h"

#include <spdlog/spdlog.h>

#include <string>
#include <vector>

#include "EncodeImage.h"

namespace imaging {
namespace {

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
bool Write(const util::Path& path, const Image<T>& image, const std::vector<std::string>& channel_names,
           OIIO::TypeDesc type, const char* color_space) {
  OIIO::ImageSpec spec(image.GetSize().width, image.GetSize().height, static_cast<int>(channel_names.size()), type);
  spec.channelnames = channel_names;
  spec.attribute("oiio:ColorSpace", color_space);
  const PixelRun pixels{.data = image.GetData(), .row_stride = static_cast<OIIO::stride_t>(image.GetStride())};
  return WriteImageFile(path, spec, pixels, "Failed to write image '{}': {}");
}

}  // namespace

bool ImageWriter::WriteByteImageToDisk(const util::Path& path,
                                       const std::shared_ptr<const Image<unsigned char>>& image) const {
  if (!image) {
    spdlog::error("Provided a null image to save at '{}'", path);
    return false;
  }

  const PixelFormat::Channels channels = image->GetPixelFormat().GetChannels();
  const std::vector<std::string> names = ChannelNames(channels);
  // The formats for bytes know no order that begins with alpha.
  if (names.empty() || channels == PixelFormat::Channels::kABGR || channels == PixelFormat::Channels::kAY) {
    spdlog::error("Pixel format '{}' is not supported for PNG output", PixelFormat::ChannelsToString(channels));
    return false;
  }
  return Write(path, *image, names, OIIO::TypeUInt8, "sRGB");
}

bool ImageWriter::WriteFloatImageToDisk(const util::Path& path,
                                        const std::shared_ptr<const Image<float>>& image) const {
  if (!image) {
    spdlog::error("Provided a null image to save at '{}'", path);
    return false;
  }

  const PixelFormat::Channels channels = image->GetPixelFormat().GetChannels();
  const std::vector<std::string> names = ChannelNames(channels);
  if (names.empty()) {
    spdlog::error("Pixel format '{}' is not supported for EXR output", PixelFormat::ChannelsToString(channels));
    return false;
  }
  return Write(path, *image, names, OIIO::TypeFloat, "Linear");
}

}  // namespace imaging
