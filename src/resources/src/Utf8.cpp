/*
 * Tells whether bytes are well-formed UTF-8 and turns Latin-1 text into UTF-8. Empty text counts
 * as well-formed.
 */
#include "Utf8.h"

#include <cstddef>

namespace resources {

bool IsUtf8(std::string_view text) {
  // The smallest character that needs a sequence of so many bytes: a longer one than needed is no UTF-8.
  constexpr char32_t kSmallest[] = {0, 0, 0x80, 0x800, 0x10000};
  for (std::size_t i = 0; i < text.size();) {
    const auto lead = static_cast<unsigned char>(text[i]);
    const std::size_t length = lead < 0x80         ? 1
                               : lead >> 5 == 0x6  ? 2
                               : lead >> 4 == 0xe  ? 3
                               : lead >> 3 == 0x1e ? 4
                                                   : 0;
    // Comparing with the bytes that are left keeps the loop below from reading past the end of a
    // cut-off sequence.
    if (length == 0 || length > text.size() - i) return false;

    // Strips the length marker from the lead byte: for three bytes the mask is 0x7f >> 3 = 0x0f,
    // which leaves four bits.
    char32_t character = length == 1 ? lead : lead & (0x7f >> length);
    for (std::size_t k = 1; k < length; ++k) {
      const auto next = static_cast<unsigned char>(text[i + k]);
      if (next >> 6 != 0x2) return false;
      character = character << 6 | (next & 0x3f);
    }
    const bool is_surrogate = character >= 0xd800 && character < 0xe000;
    // The bytes c0 80 decode to 0, which is below 0x80 and so too small for two bytes.
    if (character < kSmallest[length] || character > 0x10ffff || is_surrogate) return false;
    i += length;
  }
  return true;
}

std::string Latin1ToUtf8(std::string_view text) {
  std::string result;
  for (const char c : text) {
    const auto byte = static_cast<unsigned char>(c);
    if (byte < 0x80) {
      result += c;
    } else {
      // The byte e9 becomes c3 a9: its upper two bits go here, its lower six into the next byte.
      result += static_cast<char>(0xc0 | byte >> 6);
      result += static_cast<char>(0x80 | (byte & 0x3f));
    }
  }
  return result;
}

}  // namespace resources
