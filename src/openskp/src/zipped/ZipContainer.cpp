/*
 * Finds the ZIP archive within a file, lists its entries and inflates them in memory. read_entry
 * first checks the sizes that an entry declares, then lets GrowingBuffer count the bytes that
 * really come out. All reads draw on the same bytes_left_, so each one leaves less for the next.
 */
#include "zipped/ZipContainer.h"

#include <fmt/format.h>

#include "BinaryReader.h"
#include "Texts.h"
#include "openskp/SkpParseError.h"
#include "util/SystemStats.h"

namespace openskp {
namespace {

// The archive may start at any offset from 0 to 4095.
constexpr std::size_t kMaxHeaderSize = 4095;
constexpr std::uint64_t kMebibyte = 1 << 20;
constexpr std::uint64_t kMaxEntrySize = 16 * 1024 * kMebibyte;
constexpr std::uint64_t kMaxCompressionRatio = 1000;

[[noreturn]] void fail(const std::string& message) {
  // Messages can contain entry names from the archive, whose bytes need not be valid UTF-8.
  throw SkpParseError(to_valid_utf8(message), {.stage = ParseStage::kZipExtract});
}

void check_declared_size(const mz_zip_archive_file_stat& stat) {
  const std::uint64_t size = stat.m_uncomp_size, compressed = stat.m_comp_size;
  if (size > kMaxEntrySize) {
    fail(fmt::format("ZIP entry '{}' declares {} bytes uncompressed, exceeding the {}-byte safety ceiling",
                     stat.m_filename, size, kMaxEntrySize));
  }
  // Entries under 1 MiB are exempt. The division drops the remainder: 2 MiB from 2,097 bytes gives
  // 1000 and passes, from 2,000 bytes 1048 and fails. Testing for 0 first avoids a division by
  // zero.
  if (size >= kMebibyte && (compressed == 0 || size / compressed > kMaxCompressionRatio)) {
    fail(
        fmt::format("ZIP entry '{}' declares an implausible compression ratio ({} bytes from {} bytes compressed) - "
                    "likely a decompression bomb",
                    stat.m_filename, size, compressed));
  }
}

// Grows with what is inflated: the declared size may be a lie.
struct GrowingBuffer {
  // Refers to the container's own count, so bytes used by a read that fails are not given back.
  std::uint64_t& bytes_left;
  ByteBuffer bytes = {};
  bool is_full = false;

  static std::size_t append(void* opaque, mz_uint64, const void* piece, std::size_t size) {
    auto& self = *static_cast<GrowingBuffer*>(opaque);
    // Compared before the subtraction, which would wrap around below zero. Returning 0 makes miniz
    // stop the extraction.
    self.is_full = size > self.bytes_left;
    if (self.is_full) return 0;
    self.bytes_left -= size;
    const auto* first = static_cast<const std::uint8_t*>(piece);
    self.bytes.insert(self.bytes.end(), first, first + size);
    return size;
  }
};

}  // namespace

// Half of the memory: 16,384 megabytes allow 8 GiB for all reads together.
ZipContainer::ZipContainer(Bytes file) : bytes_left_(util::SystemStats::GetMemorySizeInMegabytes() * kMebibyte / 2) {
  constexpr std::string_view kSignature = "PK\3\4";
  const std::size_t start = as_chars(file).substr(0, kMaxHeaderSize + kSignature.size()).find(kSignature);
  if (start == std::string_view::npos) fail("No ZIP container found");
  if (!mz_zip_reader_init_mem(&archive_, file.data() + start, file.size() - start, 0)) fail("Invalid ZIP container");

  for (mz_uint i = 0; i < mz_zip_reader_get_num_files(&archive_); ++i) {
    mz_zip_archive_file_stat stat;
    if (mz_zip_reader_file_stat(&archive_, i, &stat) && !stat.m_is_directory) entry_names_.push_back(stat.m_filename);
  }
}

ZipContainer::~ZipContainer() { mz_zip_reader_end(&archive_); }

bool ZipContainer::has_entry(const std::string& name) {
  return mz_zip_reader_locate_file(&archive_, name.c_str(), nullptr, 0) >= 0;
}

std::optional<ByteBuffer> ZipContainer::read_entry(const std::string& name) {
  const int index = mz_zip_reader_locate_file(&archive_, name.c_str(), nullptr, 0);
  mz_zip_archive_file_stat stat;
  if (index < 0 || !mz_zip_reader_file_stat(&archive_, index, &stat)) return std::nullopt;
  check_declared_size(stat);

  GrowingBuffer buffer{bytes_left_};
  // The move is written out because a member of a local object would otherwise be copied.
  if (mz_zip_reader_extract_to_callback(&archive_, index, GrowingBuffer::append, &buffer, 0))
    return std::move(buffer.bytes);
  // Tells the two failures apart: a used-up allowance throws, while damaged data only returns
  // nothing.
  if (buffer.is_full) fail(fmt::format("ZIP entry '{}' does not fit into half of this machine's memory", name));
  return std::nullopt;
}

}  // namespace openskp
