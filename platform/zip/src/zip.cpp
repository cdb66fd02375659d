#include "zip.h"

#include <minizip/unzip.h>
#include <minizip/zip.h>

#include <algorithm>
#include <cstdint>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <memory>
#include <string>
#include <system_error>
#include <vector>

namespace fs = std::filesystem;

struct zip_t {
  zipFile file;
  int level;
};

namespace {

constexpr std::size_t kChunkSize = 64 * 1024;
constexpr std::size_t kMostEntries = 10'000;
constexpr std::uint64_t kMostBytes = std::uint64_t{4} << 30;

zip_fileinfo DescribeNewFile() {
  constexpr uLong kRegularFileForAll = 0100644;
  zip_fileinfo info = {};
  info.external_fa = kRegularFileForAll << 16;

  const std::time_t now = std::time(nullptr);
  std::tm time;
  localtime_r(&now, &time);
  info.tmz_date.tm_sec = time.tm_sec;
  info.tmz_date.tm_min = time.tm_min;
  info.tmz_date.tm_hour = time.tm_hour;
  info.tmz_date.tm_mday = time.tm_mday;
  info.tmz_date.tm_mon = time.tm_mon;
  info.tmz_date.tm_year = time.tm_year + 1900;
  return info;
}

struct CloseUnzip {
  void operator()(void* file) const { unzClose(file); }
};
using Unzip = std::unique_ptr<void, CloseUnzip>;

// Where an entry goes below the folder; empty when that isn't below it.
fs::path GetSafePath(std::string name) {
  // The system would read the name only as far as that.
  if (name.find('\0') != name.npos) return {};
  std::ranges::replace(name, '\\', '/');
  const fs::path path = name;
  if (path.is_absolute() || std::ranges::find(path, "..") != path.end()) return {};
  return path;
}

struct Entry {
  fs::path path;
  std::uint64_t size;  // as declared
};

// A small archive can promise any amount, so all entries are looked at before the first is written.
int ListEntries(unzFile archive, std::vector<Entry>& entries) {
  std::uint64_t room = kMostBytes;
  int result = unzGoToFirstFile(archive);
  for (; result == UNZ_OK; result = unzGoToNextFile(archive)) {
    unz_file_info64 info;
    if (unzGetCurrentFileInfo64(archive, &info, nullptr, 0, nullptr, 0, nullptr, 0) != UNZ_OK) return ZIP_EREAD;
    if (entries.size() == kMostEntries || info.uncompressed_size > room) return ZIP_ETOOLARGE;
    room -= info.uncompressed_size;

    std::string name(info.size_filename, '\0');
    if (unzGetCurrentFileInfo64(archive, &info, name.data(), name.size(), nullptr, 0, nullptr, 0) != UNZ_OK) {
      return ZIP_EREAD;
    }
    entries.push_back({GetSafePath(name), info.uncompressed_size});
    if (entries.back().path.empty()) return ZIP_EINVENTNAME;
  }
  return result == UNZ_END_OF_LIST_OF_FILE ? 0 : ZIP_EREAD;
}

int CopyCurrentFile(unzFile archive, std::uint64_t size, std::ofstream& stream) {
  if (unzOpenCurrentFile(archive) != UNZ_OK) return ZIP_EREAD;
  std::vector<char> buffer(kChunkSize);
  while (size > 0 && stream) {
    const int count = unzReadCurrentFile(archive, buffer.data(), std::min<std::uint64_t>(size, buffer.size()));
    if (count <= 0) break;
    stream.write(buffer.data(), count);
    size -= count;
  }
  // Closing compares the checksum.
  const bool is_sound = unzCloseCurrentFile(archive) == UNZ_OK && size == 0;
  stream.close();
  if (!stream) return ZIP_EWRITE;
  return is_sound ? 0 : ZIP_EREAD;
}

int ExtractCurrentFile(unzFile archive, std::uint64_t size, const fs::path& target) {
  std::ofstream stream(target, std::ios::binary);
  if (!stream) return ZIP_EWRITE;
  const int result = CopyCurrentFile(archive, size, stream);
  std::error_code ignored;
  if (result != 0) fs::remove(target, ignored);
  return result;
}

}  // namespace

zip_t* zip_openwitherror(const char* zipname, int level, char mode, int* errnum) {
  const zipFile file = mode == 'w' ? zipOpen64(zipname, APPEND_STATUS_CREATE) : nullptr;
  *errnum = file ? 0 : ZIP_ENOTOPEN;
  return file ? new zip_t{file, level} : nullptr;
}

int zip_entry_open(zip_t* zip, const char* entryname) {
  if (!entryname || !*entryname) return ZIP_EINVENTNAME;

  constexpr uLong kMadeByUnix = 3 << 8 | 45;
  constexpr uLong kUtf8Name = 1 << 11;
  constexpr int kAnySize = 1;
  const zip_fileinfo info = DescribeNewFile();
  const int result = zipOpenNewFileInZip4_64(zip->file, entryname, &info, nullptr, 0, nullptr, 0, nullptr, Z_DEFLATED,
                                             zip->level, 0, -MAX_WBITS, DEF_MEM_LEVEL, Z_DEFAULT_STRATEGY, nullptr, 0,
                                             kMadeByUnix, kUtf8Name, kAnySize);
  return result == ZIP_OK ? 0 : ZIP_EWRITE;
}

int zip_entry_fwrite(zip_t* zip, const char* filename) {
  std::error_code error;
  std::ifstream stream(filename, std::ios::binary);
  if (!stream || fs::is_directory(filename, error)) return ZIP_EREAD;
  std::vector<char> buffer(kChunkSize);
  while (stream) {
    stream.read(buffer.data(), static_cast<std::streamsize>(buffer.size()));
    if (zipWriteInFileInZip(zip->file, buffer.data(), static_cast<unsigned>(stream.gcount())) != ZIP_OK) {
      return ZIP_EWRITE;
    }
  }
  return stream.eof() ? 0 : ZIP_EREAD;
}

int zip_entry_close(zip_t* zip) { return zipCloseFileInZip(zip->file) == ZIP_OK ? 0 : ZIP_EWRITE; }

int zip_close(zip_t* zip) {
  const int result = zipClose(zip->file, nullptr);
  delete zip;
  return result == ZIP_OK ? 0 : ZIP_EWRITE;
}

int zip_extract(const char* zipname, const char* dir, int (*on_extract_entry)(const char* filename, void* arg),
                void* arg) {
  const Unzip archive(unzOpen64(zipname));
  if (!archive) return ZIP_ENOTOPEN;

  std::vector<Entry> entries;
  if (const int error = ListEntries(archive.get(), entries)) return error;

  unzGoToFirstFile(archive.get());
  for (const Entry& entry : entries) {
    const fs::path target = dir / entry.path;
    const bool is_folder = !target.has_filename();
    std::error_code error;
    fs::create_directories(target.parent_path(), error);
    if (error) return ZIP_EWRITE;
    if (!is_folder) {
      if (const int result = ExtractCurrentFile(archive.get(), entry.size, target)) return result;
    }
    if (on_extract_entry) {
      if (const int result = on_extract_entry(target.c_str(), arg); result < 0) return result;
    }
    unzGoToNextFile(archive.get());
  }
  return 0;
}
