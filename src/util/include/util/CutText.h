#pragma once

#include <cstddef>
#include <string_view>

namespace util {

// The beginning of a UTF-8 text: at most so many bytes, and no half character.
inline std::string_view CutText(std::string_view text, std::size_t max_bytes) {
  if (text.size() <= max_bytes) return text;
  while (max_bytes > 0 && (text[max_bytes] & 0xc0) == 0x80) --max_bytes;
  return text.substr(0, max_bytes);
}

}  // namespace util
