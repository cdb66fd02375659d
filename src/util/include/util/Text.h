#pragma once

#include <algorithm>
#include <cstddef>
#include <string>
#include <string_view>

#include "util/Path.h"

namespace util {

// Of the letters A to Z; other text stays as it is.
inline std::string ToLowerCase(std::string text) {
  std::ranges::transform(text, text.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; });
  return text;
}

// With its dot; empty when there is none.
inline std::string GetLowerCaseExtension(const Path& path) { return ToLowerCase(path.GetExtension().ToString()); }

// Without the characters at both ends; white space by default.
inline std::string_view Trim(std::string_view text, std::string_view characters = " \t\n\v\f\r") {
  const std::size_t first = text.find_first_not_of(characters);
  return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(characters) - first + 1);
}

// The beginning of a UTF-8 text: at most so many bytes, and no half character.
inline std::string_view CutText(std::string_view text, std::size_t max_bytes) {
  if (text.size() <= max_bytes) return text;
  while (max_bytes > 0 && (text[max_bytes] & 0xc0) == 0x80) --max_bytes;
  return text.substr(0, max_bytes);
}

}  // namespace util
