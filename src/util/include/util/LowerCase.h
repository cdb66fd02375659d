#pragma once

#include <algorithm>
#include <string>

#include "util/Path.h"

namespace util {

// Of the letters A to Z; other text stays as it is.
inline std::string ToLowerCase(std::string text) {
  std::ranges::transform(text, text.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; });
  return text;
}

// With its dot; empty when there is none.
inline std::string GetLowerCaseExtension(const Path& path) { return ToLowerCase(path.GetExtension().ToString()); }

}  // namespace util
