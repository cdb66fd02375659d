#include "util/ArchiveCreator.h"

#include <fmt/format.h>
#include <spdlog/spdlog.h>
#include <zip.h>

#include <algorithm>
#include <cstdint>
#include <exception>
#include <filesystem>
#include <fstream>
#include <memory>
#include <stdexcept>
#include <system_error>

#include "util/Files.h"

namespace util {

namespace {

constexpr int kCompressionLevel = 6;
constexpr std::size_t kChunkSize = 256 * 1024;

struct CloseZip {
  void operator()(zip_t* zip) const { zip_close(zip); }
};

std::uint64_t GetFileSize(const Path& file) {
  std::error_code error;
  const std::uintmax_t size = std::filesystem::file_size(file, error);
  return error ? 0 : size;
}

// `note_progress` hears of every piece.
int WriteEntry(zip_t* zip, const Path& name, const Path& source,
               const std::function<void(std::size_t size)>& note_progress) {
  std::ifstream stream(source.ToString(), std::ios::binary);
  if (!stream) return ZIP_EREAD;
  if (const int error = zip_entry_open(zip, name.ToString().c_str())) return error;
  std::vector<char> chunk(kChunkSize);
  while (stream) {
    stream.read(chunk.data(), static_cast<std::streamsize>(chunk.size()));
    const auto size = static_cast<std::size_t>(stream.gcount());
    if (const int error = zip_entry_write(zip, chunk.data(), size)) return error;
    note_progress(size);
  }
  const int error = zip_entry_close(zip);
  return stream.eof() ? error : ZIP_EREAD;
}

}  // namespace

ArchiveCreator::ArchiveCreator(Path archive_path, Method method)
    : archive_path_(std::move(archive_path)), method_(method) {}

void ArchiveCreator::AddFile(const Path& source, const Path& name) {
  if (!source.Exists()) {
    spdlog::error("File '{}' does not exist.", source);
  } else if (!source.ExistsAsFile()) {
    spdlog::error("'{}' is not a file.", source);
  } else {
    entries_.push_back({name, source});
  }
}

bool ArchiveCreator::Pack(const std::function<void(float done)>& report) {
  std::uint64_t size = 0, written = 0;
  for (const Entry& entry : entries_) size += GetFileSize(entry.source);
  const auto note_progress = [&](std::size_t count) {
    written += count;
    if (report && size > 0) report(std::min(static_cast<float>(written) / static_cast<float>(size), 1.0f));
  };

  int open_error = ZIP_ENOTOPEN;
  const auto write = [&](const Path& file) {
    const int level = method_ == Method::kCompress ? kCompressionLevel : 0;
    std::unique_ptr<zip_t, CloseZip> zip(zip_openwitherror(file.ToString().c_str(), level, 'w', &open_error));
    if (!zip) throw std::runtime_error("");
    for (const auto& [name, source] : entries_) {
      if (const int error = WriteEntry(zip.get(), name, source, note_progress)) {
        throw std::runtime_error(fmt::format("Failed to write zip file entry '{}', error code {}.", name, error));
      }
    }
    if (const int error = zip_close(zip.release())) {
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
