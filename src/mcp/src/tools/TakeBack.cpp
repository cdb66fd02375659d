#include "tools/TakeBack.h"

#include <algorithm>

namespace mcp {

std::string TakeString(json& arguments, std::string_view name) {
  const auto member = arguments.find(name);
  if (member == arguments.end() || !member->is_string()) return {};
  std::string text = *member;
  arguments.erase(member);
  return text;
}

void PassOver(json& arguments, std::initializer_list<std::string_view> names) {
  for (const std::string_view name : names) {
    if (const auto member = arguments.find(name); member != arguments.end()) arguments.erase(member);
  }
}

void PassOverUnchanged(json& arguments, const json& current) {
  // Names and switches stay, since a call has to set something.
  for (const auto& [name, value] : current.items()) {
    const auto given = arguments.find(name);
    if (given != arguments.end() && *given == value && !value.is_string() && !value.is_boolean()) {
      arguments.erase(given);
    }
  }
}

bool HasAll(const json& arguments, std::initializer_list<std::string_view> names) {
  return std::ranges::all_of(names, [&](std::string_view name) { return arguments.contains(name); });
}

}  // namespace mcp
