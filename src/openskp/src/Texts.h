#pragma once

#include <charconv>
#include <optional>
#include <string>
#include <string_view>

#include "openskp/Bytes.h"
#include "util/Text.h"

namespace openskp {

// What is no character becomes U+FFFD in all of these.
void append_utf8(std::string& text, std::uint32_t code);
std::string to_valid_utf8(std::string_view text);
std::string utf8_to_text(Bytes bytes);
std::string utf16_to_text(Bytes bytes);

// Two upper-case digits a byte.
std::string hex_encode(Bytes bytes);

// The number at the start of a text, after white space; nothing when there is none or it is out of range.
template <typename Number>
std::optional<Number> leading_number(std::string_view text) {
  text = util::Trim(text);
  if (text.starts_with('+')) text.remove_prefix(1);
  Number number{};
  if (std::from_chars(text.data(), text.data() + text.size(), number).ec != std::errc()) return std::nullopt;
  return number;
}

}  // namespace openskp
