/*
 * Writes zip archives entry by entry and unpacks them, using minizip underneath. A handle has
 * either a writer or a reader, never both. Opening for reading lists and checks all entries at
 * once, and later calls work from that list. Both ways to extract go through ReadEntry, which
 * hands the data over in pieces and then judges length and checksum. While reading, minizip seeks
 * through Seek, which shares a FarEntry with ReadEntry and OpenForReading. Results are 0 for
 * success or a ZIP_E code; zip_extract also passes on a negative number from its callback.
 */
#include "zip.h"

#include <minizip/unzip.h>
#include <minizip/zip.h>

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <system_error>
#include <utility>
#include <vector>

namespace fs = std::filesystem;

namespace {

constexpr std::size_t kChunkSize = 64 * 1024;
constexpr std::size_t kMostEntries = 10'000;
constexpr std::uint64_t kMostBytes = std::uint64_t{4} << 30;
constexpr std::uint64_t kFar = 0xFFFFFFFF;  // stands for what doesn't fit into 4 bytes

struct CloseUnzip {
  void operator()(void* file) const { unzClose(file); }
};
using Unzip = std::unique_ptr<void, CloseUnzip>;

struct Entry {
  fs::path path;
  std::uint64_t size;  // as declared
  unz64_file_pos position;
  std::optional<std::uint64_t> far_start;  // in the archive, where 4 bytes can't tell it
};

// minizip 1.1 looks for all entries with a far start in one place. The first position that it seeks for such an entry
// stands for that start, and those that follow are as far off.
struct FarEntry {
  std::optional<std::uint64_t> start;
  std::uint64_t distance = 0;
  std::uint64_t last_position = 0;  // of those that were sought from the file's start
};

// The first seek after `start` was set turns it into a distance, which later seeks from the file's
// start add. With a start of 5,000,000,000 and a first offset of 4,294,967,295 the distance is
// 705,032,705, so an offset 30 bytes further on leads to 5,000,000,030. A start before the offset
// works too, since unsigned numbers wrap around.
long Seek(void* far_entry, void* stream, ZPOS64_T offset, int origin) {
  auto& [start, distance, last_position] = *static_cast<FarEntry*>(far_entry);
  if (start) distance = *std::exchange(start, std::nullopt) - offset;
  const std::uint64_t position = origin == SEEK_SET ? offset + distance : offset;
  if (origin == SEEK_SET) last_position = position;
  return fseeko(static_cast<std::FILE*>(stream), static_cast<off_t>(position), origin);
}

}  // namespace

// zip_openwitherror fills `writer` and `level` by position, so these two must stay first.
struct zip_t {
  zipFile writer = nullptr;
  int level = 0;

  // minizip keeps this address for its seeks, so a handle for reading must stay where it was
  // allocated. Declared before `reader`, it is also destroyed after it.
  FarEntry far_entry = {};
  Unzip reader = nullptr;
  std::vector<Entry> entries = {};
  std::size_t current = 0;
};

namespace {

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

// Where an entry goes below the folder; empty when that isn't below it.
fs::path GetSafePath(std::string name) {
  // The system would read the name only as far as that.
  if (name.find('\0') != name.npos) return {};
  // Comes before the path is split: otherwise "a\..\b" would be a single odd name here, and its
  // ".." would go unnoticed.
  std::ranges::replace(name, '\\', '/');
  const fs::path path = name;
  if (path.is_absolute() || std::ranges::find(path, "..") != path.end()) return {};
  return path;
}

// The lowest byte comes first: 2C 01 gives 1, then 1 * 256 + 44 = 300.
std::uint64_t ReadNumber(std::string_view bytes) {
  std::uint64_t number = 0;
  for (std::size_t i = bytes.size(); i-- > 0;) number = number << 8 | static_cast<unsigned char>(bytes[i]);
  return number;
}

// From the entry's extra fields, of which that for large archives has the number 1. It holds 8 bytes each for what is
// too large for its place: both sizes, then the start.
std::optional<std::uint64_t> FindFarStart(std::string_view extra, const unz_file_info64& info) {
  while (extra.size() >= 4) {
    const std::uint64_t id = ReadNumber(extra.substr(0, 2)), size = ReadNumber(extra.substr(2, 2));
    const std::string_view field = extra.substr(4, size);
    // With one size too large the start is at byte 8, with both at 16, with none at 0.
    const std::size_t start_at = 8 * ((info.uncompressed_size >= kFar) + (info.compressed_size >= kFar));
    if (id == 1 && field.size() >= start_at + 8) return ReadNumber(field.substr(start_at, 8));
    // A declared size may exceed what is left, and remove_prefix must not go past the end.
    extra.remove_prefix(std::min<std::size_t>(4 + size, extra.size()));
  }
  return std::nullopt;
}

// A small archive can promise any amount, so all entries are looked at before the first is written.
int ListEntries(unzFile archive, std::vector<Entry>& entries) {
  int result = unzGoToFirstFile(archive);
  for (; result == UNZ_OK; result = unzGoToNextFile(archive)) {
    if (entries.size() == kMostEntries) return ZIP_ETOOLARGE;
    Entry entry;
    unz_file_info64 info;
    if (unzGetCurrentFileInfo64(archive, &info, nullptr, 0, nullptr, 0, nullptr, 0) != UNZ_OK ||
        unzGetFilePos64(archive, &entry.position) != UNZ_OK) {
      return ZIP_EREAD;
    }
    std::string name(info.size_filename, '\0'), extra(info.size_file_extra, '\0');
    if (unzGetCurrentFileInfo64(archive, &info, name.data(), name.size(), extra.data(), extra.size(), nullptr, 0) !=
        UNZ_OK) {
      return ZIP_EREAD;
    }
    // A size from kFar up becomes one more than the limit, so both ways to extract refuse it,
    // while the entry can still be listed.
    entry.size = info.uncompressed_size < kFar ? info.uncompressed_size : kMostBytes + 1;
    entry.far_start = FindFarStart(extra, info);
    entry.path = GetSafePath(name);
    if (entry.path.empty()) return ZIP_EINVENTNAME;
    entries.push_back(std::move(entry));
  }
  return result == UNZ_END_OF_LIST_OF_FILE ? 0 : ZIP_EREAD;
}

bool AreTooLarge(const std::vector<Entry>& entries) {
  std::uint64_t room = kMostBytes;
  for (const Entry& entry : entries) {
    // Subtracting from the room can't overflow as a sum could. After 3 GiB there is 1 GiB left, so
    // 2 GiB more are refused; exactly 4 GiB in all pass.
    if (entry.size > room) return true;
    room -= entry.size;
  }
  return false;
}

// Hands it over piece by piece, until `take` returns false.
template <class Take>
int ReadEntry(zip_t& zip, const Entry& entry, Take take) {
  const unzFile archive = zip.reader.get();
  // A distance left over from the entry before would shift the seek in the directory.
  zip.far_entry = {};
  if (unzGoToFilePos64(archive, &entry.position) != UNZ_OK) return ZIP_EREAD;
  // Set only now, as the seek above would have used it up; the next one goes to the entry's
  // header.
  zip.far_entry.start = entry.far_start;
  if (unzOpenCurrentFile(archive) != UNZ_OK) return ZIP_EREAD;
  std::vector<char> buffer(kChunkSize);
  std::uint64_t left = entry.size;
  bool taken = true;
  while (left > 0 && taken) {
    const int count = unzReadCurrentFile(archive, buffer.data(), std::min<std::uint64_t>(left, buffer.size()));
    if (count <= 0) break;
    taken = take(entry.size - left, buffer.data(), static_cast<std::size_t>(count));
    left -= count;
  }
  // Closing compares the checksum.
  const bool is_sound = unzCloseCurrentFile(archive) == UNZ_OK && left == 0;
  // A stop by `take` can leave bytes unread, so it is told apart from a damaged entry first.
  if (!taken) return ZIP_EWRITE;
  return is_sound ? 0 : ZIP_EREAD;
}

int ExtractEntry(zip_t& zip, const Entry& entry, const fs::path& target) {
  std::ofstream stream(target, std::ios::binary);
  if (!stream) return ZIP_EWRITE;
  int result = ReadEntry(zip, entry, [&](std::uint64_t, const char* data, std::size_t size) {
    return stream.write(data, static_cast<std::streamsize>(size)).good();
  });
  // Buffered bytes may reach the disk only here, so a full disk can show first in the state after
  // closing.
  stream.close();
  if (!stream) result = ZIP_EWRITE;
  std::error_code ignored;
  if (result != 0) fs::remove(target, ignored);
  return result;
}

// Whether the data of an entry begins there, right behind its header.
bool IsStartOfData(const char* archive, std::uint64_t position) {
  // Name and extra fields have 2-byte lengths, so a header has at most 30 + 65,535 + 65,535 =
  // 131,100 bytes.
  constexpr std::uint64_t kFixedSize = 30, kLongestName = 0xFFFF, kLongestExtra = 0xFFFF;
  std::string before(std::min(position, kFixedSize + kLongestName + kLongestExtra), '\0');
  std::ifstream stream(archive, std::ios::binary);
  stream.seekg(static_cast<std::streamoff>(position - before.size()));
  stream.read(before.data(), static_cast<std::streamsize>(before.size()));
  for (auto at = before.find("PK\3\4"); at != before.npos; at = before.find("PK\3\4", at + 1)) {
    const std::string_view header = std::string_view(before).substr(at);
    if (header.size() < kFixedSize) return false;
    // `header` runs up to `position`, so its length must be that of the whole header: 39 bytes for
    // a name of 9 and no extra fields.
    if (kFixedSize + ReadNumber(header.substr(26, 2)) + ReadNumber(header.substr(28, 2)) == header.size()) return true;
  }
  return false;
}

zip_t* OpenForReading(const char* name, int& error) {
  auto zip = std::make_unique<zip_t>();
  zlib_filefunc64_def functions;
  fill_fopen64_filefunc(&functions);
  functions.zseek64_file = Seek;
  functions.opaque = &zip->far_entry;
  zip->reader.reset(unzOpen2_64(name, &functions));
  if (!zip->reader) {
    error = ZIP_ENOTOPEN;
    return nullptr;
  }
  // minizip takes the last directory in the file for the archive's own, and has just sought its first entry. When the
  // archive was cut short, it is that of an archive among the entries.
  const std::uint64_t start = zip->far_entry.last_position - unzGetOffset64(zip->reader.get());
  error = IsStartOfData(name, start) ? ZIP_ENOTOPEN : ListEntries(zip->reader.get(), zip->entries);
  return error ? nullptr : zip.release();
}

}  // namespace

zip_t* zip_openwitherror(const char* zipname, int level, char mode, int* errnum) {
  if (mode == 'r') return OpenForReading(zipname, *errnum);
  const zipFile file = mode == 'w' ? zipOpen64(zipname, APPEND_STATUS_CREATE) : nullptr;
  *errnum = file ? 0 : ZIP_ENOTOPEN;
  return file ? new zip_t{file, level} : nullptr;
}

int zip_entry_open(zip_t* zip, const char* entryname) {
  if (!entryname || !*entryname) return ZIP_EINVENTNAME;

  // 3 stands for Unix, which gives meaning to the mode in the attributes; 45 is version 4.5 of the
  // zip format, the first with 8-byte sizes.
  constexpr uLong kMadeByUnix = 3 << 8 | 45;
  constexpr uLong kUtf8Name = 1 << 11;
  constexpr int kAnySize = 1, kStored = 0;
  const zip_fileinfo info = DescribeNewFile();
  const int result = zipOpenNewFileInZip4_64(
      zip->writer, entryname, &info, nullptr, 0, nullptr, 0, nullptr, zip->level ? Z_DEFLATED : kStored, zip->level, 0,
      -MAX_WBITS, DEF_MEM_LEVEL, Z_DEFAULT_STRATEGY, nullptr, 0, kMadeByUnix, kUtf8Name, kAnySize);
  return result == ZIP_OK ? 0 : ZIP_EWRITE;
}

int zip_entry_write(zip_t* zip, const void* buf, std::size_t bufsize) {
  return zipWriteInFileInZip(zip->writer, buf, static_cast<unsigned>(bufsize)) == ZIP_OK ? 0 : ZIP_EWRITE;
}

int zip_entry_close(zip_t* zip) {
  if (zip->reader) return 0;
  return zipCloseFileInZip(zip->writer) == ZIP_OK ? 0 : ZIP_EWRITE;
}

std::size_t zip_entries_total(zip_t* zip) { return zip->entries.size(); }

// A bad index keeps the earlier choice. Name and extraction use `current` as it is, so they need a
// list that isn't empty.
int zip_entry_openbyindex(zip_t* zip, std::size_t index) {
  if (index >= zip->entries.size()) return ZIP_EREAD;
  zip->current = index;
  return 0;
}

const char* zip_entry_name(zip_t* zip) { return zip->entries[zip->current].path.c_str(); }

int zip_entry_extract(zip_t* zip,
                      std::size_t (*on_extract)(void* arg, std::uint64_t offset, const void* data, std::size_t size),
                      void* arg) {
  const Entry& entry = zip->entries[zip->current];
  if (entry.size > kMostBytes) return ZIP_ETOOLARGE;
  return ReadEntry(*zip, entry, [&](std::uint64_t offset, const char* data, std::size_t size) {
    return on_extract(arg, offset, data, size) == size;
  });
}

// Writes the archive's directory, without which its entries can't be found. The handle is gone
// afterwards even when that fails.
int zip_close(zip_t* zip) {
  const int result = zip->writer ? zipClose(zip->writer, nullptr) : ZIP_OK;
  delete zip;
  return result == ZIP_OK ? 0 : ZIP_EWRITE;
}

int zip_extract(const char* zipname, const char* dir, int (*on_extract_entry)(const char* filename, void* arg),
                void* arg) {
  int open_error = 0;
  const std::unique_ptr<zip_t> zip(OpenForReading(zipname, open_error));
  if (!zip) return open_error;
  if (AreTooLarge(zip->entries)) return ZIP_ETOOLARGE;

  for (const Entry& entry : zip->entries) {
    // An absolute path on the right would replace `dir`; GetSafePath lets none through.
    const fs::path target = dir / entry.path;
    // A name that ends in a slash has no filename: for "a/b/" the parent is "a/b", so the folder
    // itself is made below.
    const bool is_folder = !target.has_filename();
    std::error_code error;
    fs::create_directories(target.parent_path(), error);
    if (error) return ZIP_EWRITE;
    if (!is_folder) {
      if (const int result = ExtractEntry(*zip, entry, target)) return result;
    }
    if (on_extract_entry) {
      if (const int result = on_extract_entry(target.c_str(), arg); result < 0) return result;
    }
  }
  return 0;
}
