#pragma once

#include <cstddef>
#include <string_view>

namespace asslib {

// Bytes. Leaves room for an id or a number in the 255 that a file's name can have.
inline constexpr std::size_t kLongestPlainName = 200;

// Whether a text from outside names a file or folder right inside another one, and nothing else.
constexpr bool IsPlainName(std::string_view name) {
  constexpr std::string_view kForbidden("/\\\0", 3);
  return !name.empty() && name != "." && name != ".." && name.find_first_of(kForbidden) == std::string_view::npos;
}

}  // namespace asslib
