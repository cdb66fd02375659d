/*
 * Loads a model file and chooses the parser for it. parse_skp_buffer checks the header, picks the
 * legacy or the zipped parser by the version written there, and completes either result in the
 * same way; parse_skp_model goes on to the finished model. Reading from disk is a separate step,
 * so a buffer from elsewhere can be parsed as well.
 */
#include "openskp/SkpFile.h"

#include <fmt/format.h>

#include <fstream>

#include "BinaryReader.h"
#include "Texts.h"
#include "legacy/LegacyWalk.h"
#include "openskp/SkpParseError.h"
#include "util/Text.h"
#include "zipped/ZippedArchive.h"

namespace openskp {
namespace {

std::optional<int> read_major_version(Bytes file) {
  const std::string version = read_version_string(file);
  // The text "unknown" has no dot and so ends here without a version.
  if (version.find('.') == version.npos) return std::nullopt;
  // Skips the opening brace: "{20.1.2}" gives 20.
  return leading_number<int>(version.substr(1));
}

}  // namespace

ByteBuffer read_skp_file(const std::filesystem::path& given_path) {
  namespace fs = std::filesystem;
  const fs::path path = fs::absolute(given_path);
  std::error_code ignored;
  // With an error code, status does not throw, so a missing file reaches the error below.
  const fs::file_status status = fs::status(path, ignored);
  if (!fs::exists(status)) {
    throw fs::filesystem_error("File not found", path, std::make_error_code(std::errc::no_such_file_or_directory));
  }
  const std::string extension = util::GetLowerCaseExtension(path);
  if (extension != ".skp") throw std::invalid_argument("Expected a .skp file, got: " + extension);

  std::ifstream file;
  // A directory or device is never opened and fails the next test. Opening at the end makes tellg
  // return the size.
  if (fs::is_regular_file(status)) file.open(path, std::ios::binary | std::ios::ate);
  if (!file.is_open()) throw std::runtime_error("Cannot open: " + path.string());
  const std::streamoff size = file.tellg();
  if (size < 0) throw std::runtime_error("Cannot determine file size");

  ByteBuffer bytes(size);
  file.seekg(0).read(reinterpret_cast<char*>(bytes.data()), size);
  // An empty file is returned as an empty buffer, which parse_skp_buffer then turns down for its
  // header.
  if (!file && size != 0) throw std::runtime_error("Cannot read: " + path.string());
  return bytes;
}

bool has_skp_header(Bytes file) { return has_bytes(file, 0, "\xFF\xFE\xFF\x0E"); }

std::string read_version_string(Bytes file) {
  // The second text of the header, in UTF-16.
  const std::string_view header = as_chars(file).substr(0, 512);
  // The search starts behind the first marker, which stands at offset 0.
  const std::size_t marker = header.find(kStringMarker, 4);
  if (marker == header.npos) return "unknown";
  std::string text;
  for (std::size_t i = marker + 4; i + 1 < header.size(); i += 2) {
    // Keeps the low byte of each unit, which is enough for digits and braces: 32 00 30 00 gives
    // "20".
    if (header[i] != 0) text += header[i];
  }

  // Without an opening brace the second search starts at npos and fails too, so testing close
  // covers both.
  const std::size_t open = text.find('{'), close = text.find('}', open);
  return close == text.npos ? "unknown" : to_valid_utf8(text.substr(open, close - open + 1));
}

// A version that cannot be read counts as 21 and goes to the zipped parser. A true result
// therefore means that read_major_version has a value, which parse_skp_buffer relies on when it
// dereferences it.
bool is_legacy_container(Bytes file) { return has_skp_header(file) && read_major_version(file).value_or(21) < 21; }

RawParsed parse_skp_buffer(Bytes file, const ParseOptions& options) {
  report_log(options, kLogDetail, fmt::format("Parsing buffer ({} bytes)", file.size()));
  if (!has_skp_header(file)) {
    throw SkpParseError("Not a valid SketchUp file (bad header magic)", {.stage = ParseStage::kHeader});
  }

  const bool is_legacy = is_legacy_container(file);
  if (is_legacy) report_log(options, kLogNotice, "Detected legacy MFC container; routing to legacy walker");
  RawParsed raw =
      is_legacy ? parse_legacy_archive(file, *read_major_version(file), options) : parse_zipped_archive(file, options);
  raw.version = read_version_string(file);
  add_default_layer(raw);
  report_log(options, kLogDetail, fmt::format("Parse complete: {} defs", raw.definitions.size()));
  return raw;
}

SkpModel parse_skp_model(Bytes file, const ParseOptions& options) {
  return build_skp_model(parse_skp_buffer(file, options), options);
}

}  // namespace openskp
