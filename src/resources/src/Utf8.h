#pragma once

#include <string>
#include <string_view>

namespace resources {

bool IsUtf8(std::string_view text);

// Every byte above 127 is the character of that number.
std::string Latin1ToUtf8(std::string_view text);

}  // namespace resources
