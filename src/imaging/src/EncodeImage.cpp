/*
 * Turns pixels into the bytes of an image file in memory, and from there into a file on disk. The
 * encoder reports which step failed and why; the file writer logs a message to match and hands the
 * bytes on only when every step has succeeded. A failed encoding therefore never touches the disk.
 */
#include "EncodeImage.h"

#include <OpenImageIO/filesystem.h>
#include <spdlog/spdlog.h>

#include <exception>
#include <memory>
#include <system_error>
#include <utility>

#include "util/Files.h"

namespace imaging {
namespace {

// The writer's own message goes first, then the library's general one, which is all there is when
// no writer was created. The text is never empty, because WriteResult takes an empty error for
// success.
std::string ErrorOf(const OIIO::ImageOutput* output) {
  std::string error = output ? output->geterror() : std::string();
  if (error.empty()) error = OIIO::geterror();
  return error.empty() ? "Unknown error" : error;
}

}  // namespace

EncodedImage EncodeImage(const std::string& name, const OIIO::ImageSpec& spec, PixelRun pixels) {
  using Step = EncodedImage::Step;
  EncodedImage result;
  const auto fail = [&result](Step step, const OIIO::ImageOutput* output) {
    result.failed_at = step;
    result.error = ErrorOf(output);
  };

  // Bytes are straight colours. Unless it is told so, the library divides them by alpha.
  OIIO::ImageSpec described = spec;
  if (spec.format == OIIO::TypeUInt8) described.attribute(kHasStraightAlpha, 1);

  // Declared before the writer, which holds a pointer to it, and so destroyed after it.
  OIIO::Filesystem::IOVecOutput buffer;
  const std::unique_ptr<OIIO::ImageOutput> output = OIIO::ImageOutput::create(name, &buffer);
  if (!output) {
    fail(Step::kCreate, nullptr);
  } else if (!output->open(name, described)) {
    fail(Step::kOpen, output.get());
  } else if (!output->write_image(spec.format, pixels.data, pixels.pixel_stride, pixels.row_stride)) {
    fail(Step::kWrite, output.get());
    // Only after the reason has been fetched, so that closing can't disturb it.
    output->close();
  } else if (!output->close()) {
    // A format may write its last bytes on closing, so a failure here counts as a failed write.
    fail(Step::kWrite, output.get());
  } else {
    result.bytes = std::move(buffer.buffer());
  }
  return result;
}

WriteResult WriteImageFile(const util::Path& path, const OIIO::ImageSpec& spec, PixelRun pixels,
                           const char* write_error) {
  EncodedImage image = EncodeImage(path.ToString(), spec, pixels);
  switch (image.failed_at) {
    case EncodedImage::Step::kCreate:
      spdlog::error("Failed to create writer for '{}': {}", path, image.error);
      return {image.error};
    case EncodedImage::Step::kOpen:
      spdlog::error("Failed to open '{}' for writing: {}", path, image.error);
      return {image.error};
    case EncodedImage::Step::kWrite:
      spdlog::error(fmt::runtime(write_error), path, image.error);
      return {image.error};
    case EncodedImage::Step::kDone:
      break;
  }

  try {
    util::WriteTextToFile(path, {reinterpret_cast<const char*>(image.bytes.data()), image.bytes.size()});
  } catch (const std::exception& error) {
    spdlog::error(fmt::runtime(write_error), path, error.what());
    // The user knows which file it is about.
    const auto* cause = dynamic_cast<const std::system_error*>(&error);
    // The code's message is the bare reason, while what() may add context such as the path.
    return {cause ? cause->code().message() : error.what()};
  }
  return {};
}

}  // namespace imaging
