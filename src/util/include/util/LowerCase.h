#pragma once

#include <algorithm>
#include <string>

namespace util {

// Of the letters A to Z; other text stays as it is.
inline std::string ToLowerCase(std::string text) {
  std::ranges::transform(text, text.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; });
  return text;
}

}  // namespace util
