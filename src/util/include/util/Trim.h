#pragma once

#include <string_view>

namespace util {

// Without the characters at both ends; white space by default.
inline std::string_view Trim(std::string_view text, std::string_view characters = " \t\n\v\f\r") {
  const std::size_t first = text.find_first_not_of(characters);
  return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(characters) - first + 1);
}

}  // namespace util
