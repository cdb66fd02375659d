#pragma once

#include <fmt/format.h>

#include <nlohmann/json.hpp>
#include <stdexcept>
#include <utility>

namespace util {

// JSON from outside: a text or a stream. The library parses to any depth, but copies, compares and writes by recursion,
// so that a few kilobytes of brackets overflow the stack. Throws for them, and for what is no JSON.
template <class Input>
nlohmann::json ParseJson(Input&& input) {
  using Event = nlohmann::json::parse_event_t;
  const auto check_depth = [](int depth, Event event, const nlohmann::json&) {
    constexpr int kDeepest = 100;
    const bool opens = event == Event::object_start || event == Event::array_start;
    if (opens && depth >= kDeepest) throw std::invalid_argument(fmt::format("nested deeper than {} levels", kDeepest));
    return true;
  };
  return nlohmann::json::parse(std::forward<Input>(input), check_depth);
}

}  // namespace util
