/*
 * Serves files embedded in the program by their path, as text, as raw bytes or as a decoded image.
 * Each loader goes through one function that checks that the path exists before it opens the file.
 */
#include "resources/Resource.h"

#include <span>

#include "EmbeddedFiles.h"
#include "logging/Check.h"

namespace resources {
namespace {

lumentide_embedded::File Open(const std::string& resource_path) {
  const auto fs = lumentide_embedded::get_filesystem();
  CHECK(fs.exists(resource_path), "Resource path '{}' does not exist.", resource_path);
  return fs.open(resource_path);
}

}  // namespace

std::string LoadStringFromResource(const std::string& path) {
  const auto file = Open(path);
  // The length comes from the file's range, so zero bytes inside it don't cut the text short.
  return {file.begin(), file.end()};
}

std::vector<std::uint8_t> LoadRawBytesFromResource(const std::string& path) {
  const auto file = Open(path);
  return {file.begin(), file.end()};
}

imaging::ImageLoader::LoadedImage LoadByteImageFromResource(const std::string& path) {
  const auto file = Open(path);
  const std::span bytes(reinterpret_cast<const std::uint8_t*>(file.begin()),
                        reinterpret_cast<const std::uint8_t*>(file.end()));
  return imaging::ImageLoader(imaging::AggregateImageCache::MakeNullCache()).LoadLdrFromMemory(bytes, path);
}

}  // namespace resources
