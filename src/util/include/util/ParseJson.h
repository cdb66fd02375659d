#pragma once

#include <nlohmann/json_fwd.hpp>
#include <string_view>

namespace util {

// JSON from outside. The library parses to any depth, but copies, compares and writes by recursion, so that a few
// kilobytes of brackets overflow the stack. Throws for them, and for what is no JSON.
nlohmann::json ParseJson(std::string_view text);

}  // namespace util
