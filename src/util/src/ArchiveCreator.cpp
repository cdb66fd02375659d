#include "util/ArchiveCreator.h"

#include <fmt/format.h>
#include <spdlog/spdlog.h>
#include <zip.h>

#include <exception>
#include <stdexcept>

#include "util/Files.h"

namespace util {

namespace {

constexpr int kCompressionLevel = 6;

int WriteEntry(zip_t* zip, const Path& name, const Path& source) {
  if (const int error = zip_entry_open(zip, name.ToString().c_str())) return error;
  const int error = zip_entry_fwrite(zip, source.ToString().c_str());
  const int close_error = zip_entry_close(zip);
  return error ? error : close_error;
}

}  // namespace

ArchiveCreator::ArchiveCreator(Path archive_path) : archive_path_(std::move(archive_path)) {}

void ArchiveCreator::AddFile(const Path& source, const Path& name) {
  if (!source.Exists()) {
    spdlog::error("File '{}' does not exist.", source);
  } else if (!source.ExistsAsFile()) {
    spdlog::error("'{}' is not a file.", source);
  } else {
    entries_.push_back({name, source});
  }
}

bool ArchiveCreator::Pack() {
  int open_error = ZIP_ENOTOPEN;
  const auto write = [&](const Path& file) {
    zip_t* zip = zip_openwitherror(file.ToString().c_str(), kCompressionLevel, 'w', &open_error);
    if (!zip) throw std::runtime_error("");
    for (const auto& [name, source] : entries_) {
      if (const int error = WriteEntry(zip, name, source)) {
        zip_close(zip);
        throw std::runtime_error(fmt::format("Failed to write zip file entry '{}', error code {}.", name, error));
      }
    }
    if (const int error = zip_close(zip)) {
      throw std::runtime_error(fmt::format("Failed to write zip file '{}', error code {}.", archive_path_, error));
    }
  };

  try {
    ReplaceFile(archive_path_, write);
    return true;
  } catch (const std::exception& error) {
    if (open_error) {
      spdlog::error("Failed to open zip file '{}', error code {}.", archive_path_, open_error);
    } else {
      spdlog::error(error.what());
    }
    return false;
  }
}

}  // namespace util
