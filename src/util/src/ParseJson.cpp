#include "util/ParseJson.h"

#include <fmt/format.h>

#include <algorithm>
#include <nlohmann/json.hpp>
#include <stdexcept>

namespace util {
namespace {

constexpr int kDeepest = 100;

// How many brackets are open at once, outside of strings.
int GetDepth(std::string_view text) {
  int depth = 0, deepest = 0;
  bool in_string = false;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (c == '"') in_string = !in_string;
    if (in_string) {
      if (c == '\\') ++i;  // and the sign behind it
    } else if (c == '[' || c == '{') {
      deepest = std::max(deepest, ++depth);
    } else if (c == ']' || c == '}') {
      --depth;
    }
  }
  return deepest;
}

}  // namespace

nlohmann::json ParseJson(std::string_view text) {
  if (GetDepth(text) <= kDeepest) return nlohmann::json::parse(text);

  // Only such texts get a callback, which tells them from what is no JSON: with one, the library walks through all
  // earlier neighbours at the end of each object.
  using Event = nlohmann::json::parse_event_t;
  return nlohmann::json::parse(text, [](int depth, Event event, const nlohmann::json&) {
    const bool opens = event == Event::object_start || event == Event::array_start;
    if (opens && depth >= kDeepest) throw std::invalid_argument(fmt::format("nested deeper than {} levels", kDeepest));
    return true;
  });
}

}  // namespace util
