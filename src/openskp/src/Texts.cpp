/*
 * Checks and writes UTF-8 and converts UTF-16 to it, one code at a time. character_length judges
 * the input and append_utf8 writes the output; both use kFirstOfLength, the one to refuse codes
 * written too long and the other to choose the length.
 */
#include "Texts.h"

#include <bit>

#include "BinaryReader.h"

namespace openskp {
namespace {

constexpr std::uint32_t kReplacement = 0xFFFD;
// The first code that takes so many bytes.
constexpr std::uint32_t kFirstOfLength[] = {0, 0, 0x80, 0x800, 0x10000};

bool is_high_surrogate(std::uint32_t code) { return code >= 0xD800 && code < 0xDC00; }
bool is_low_surrogate(std::uint32_t code) { return code >= 0xDC00 && code < 0xE000; }
bool is_character(std::uint32_t code) {
  return code <= 0x10FFFF && !is_high_surrogate(code) && !is_low_surrogate(code);
}

// The bytes of the character that begins a text; 0 when it is malformed.
std::size_t character_length(std::string_view text) {
  const auto first = static_cast<std::uint8_t>(text[0]);
  // The leading one bits give the length: 0xE2 is 11100010 and begins three bytes. None means
  // ASCII, and a single one marks a byte that can only continue a character.
  const std::size_t length = std::countl_one(first);
  if (length == 0) return 1;
  if (length == 1 || length > 4 || length > text.size()) return 0;
  std::uint32_t code = first & 0x7F >> length;
  for (const char next : text.substr(1, length - 1)) {
    if ((next & 0xC0) != 0x80) return 0;
    // Six bits from each further byte: E2 82 AC grows from 2 to 0x82 to 0x20AC.
    code = code << 6 | (next & 0x3F);
  }
  // C0 80 would be code 0 in two bytes, which are only for 0x80 and up, so it is refused.
  return code >= kFirstOfLength[length] && is_character(code) ? length : 0;
}

}  // namespace

void append_utf8(std::string& text, std::uint32_t code) {
  if (!is_character(code)) code = kReplacement;
  int length = 4;
  while (code < kFirstOfLength[length]) --length;
  // The cast below keeps the low byte: for three bytes 0xFF00 >> 3 is 0x1FE0, which leaves 0xE0.
  const std::uint32_t lead = length == 1 ? 0 : 0xFF00 >> length;
  text += static_cast<char>(lead | code >> 6 * (length - 1));
  for (int i = length - 2; i >= 0; --i) text += static_cast<char>(0x80 | (code >> 6 * i & 0x3F));
}

std::string to_valid_utf8(std::string_view text) {
  std::string result;
  result.reserve(text.size());
  while (!text.empty()) {
    const std::size_t length = character_length(text);
    if (length == 0) append_utf8(result, kReplacement);
    result += text.substr(0, length);
    // A malformed start costs one byte, so the loop always advances and a good character right
    // behind it is kept.
    text.remove_prefix(length == 0 ? 1 : length);
  }
  return result;
}

std::string utf8_to_text(Bytes bytes) { return to_valid_utf8(as_chars(bytes)); }

std::string utf16_to_text(Bytes bytes) {
  std::string text;
  // An odd byte at the end is ignored.
  for (std::size_t i = 0; fits(bytes, i, 2); i += 2) {
    std::uint32_t code = read_le_u16(bytes, i);
    if (is_high_surrogate(code) && fits(bytes, i + 2, 2) && is_low_surrogate(read_le_u16(bytes, i + 2))) {
      i += 2;
      // D83D DE00 gives 0x10000 + 0xF600, which is 0x1F600. A surrogate without its partner goes
      // to append_utf8 as it is and is replaced there.
      code = 0x10000 + ((code & 0x3FF) << 10 | (read_le_u16(bytes, i) & 0x3FF));
    }
    append_utf8(text, code);
  }
  return text;
}

std::string hex_encode(Bytes bytes) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  std::string text;
  for (const std::uint8_t byte : bytes) text += {kDigits[byte >> 4], kDigits[byte & 15]};
  return text;
}

}  // namespace openskp
