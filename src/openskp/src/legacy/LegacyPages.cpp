/*
 * Finds pages by trying each string marker from the cursor to the end of the file, and reads a
 * page wherever the bytes after it have the right shape. Hidden layers are recognized by their
 * slots, so the layers must already be in the stream.
 */
#include "legacy/LegacyPages.h"

#include "legacy/ClassRecords.h"

namespace openskp::legacy {
namespace {

constexpr std::size_t kMaxNameLength = 40;
constexpr std::uint32_t kPageFlags = 0xC00;
constexpr std::uint32_t kHidesLayers = 0x20;

// A short name, an empty description and the flags.
bool has_page_at(Bytes file, std::size_t offset) {
  using namespace std::string_view_literals;
  // The length counts 16-bit units: a name of 5 takes 10 bytes, which puts the description at
  // offset + 14.
  const std::size_t length = fits(file, offset, 4) ? file[offset + 3] : 0;
  const std::size_t after_name = offset + 4 + 2 * length;
  return length > 0 && length <= kMaxNameLength && fits(file, after_name, 8) &&
         has_bytes(file, after_name, "\xFF\xFE\xFF\0"sv) &&
         (read_le_u32(file, after_name + 4) & ~kHidesLayers) == kPageFlags;
}

RawPage read_page(ObjectStream& stream) {
  RawPage page{.name = stream.read_string()};
  stream.read_string();
  const std::uint32_t flags = stream.read_u32();
  if (stream.read_expected_class("CCamera")) skip_camera_record(stream);
  if (stream.read_expected_class("CDib")) read_dib_record(stream);
  // The list has no count. It ends at the first number that isn't the slot of a layer, where the
  // marker must follow.
  if (flags & kHidesLayers) {
    while (stream.get<Layer>(stream.peek_u16())) page.hidden_layer_ids.push_back(stream.read_u16());
    if (stream.read_u32() != 1) throw std::runtime_error("unexpected hidden-layers marker");
  }
  return page;
}

}  // namespace

std::vector<RawPage> scan_legacy_pages(ObjectStream& stream) {
  std::vector<RawPage> pages;
  const std::string_view bytes = as_chars(stream.file);
  for (std::size_t at = bytes.find(kStringMarker, stream.cursor); at != bytes.npos;
       at = bytes.find(kStringMarker, at + 1)) {
    if (!has_page_at(stream.file, at)) continue;
    try {
      // The search goes on from `at`, not from the cursor, so a failed read can't carry it past a
      // real page.
      stream.cursor = at;
      pages.push_back(read_page(stream));
    } catch (const std::exception&) {
      // It only began like one.
    }
  }
  return pages;
}

}  // namespace openskp::legacy
