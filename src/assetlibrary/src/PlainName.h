#pragma once

#include <string_view>

namespace asslib {

// Whether a text from outside names a file or folder right inside another one, and nothing else.
constexpr bool IsPlainName(std::string_view name) {
  constexpr std::string_view kForbidden("/\\\0", 3);
  return !name.empty() && name != "." && name != ".." && name.find_first_of(kForbidden) == std::string_view::npos;
}

}  // namespace asslib
