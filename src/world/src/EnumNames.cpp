/*
 * Stores names as JSON strings and reads them back.
 */
#include "world/EnumNames.h"

#include <nlohmann/json.hpp>

namespace world::detail {

void WriteName(nlohmann::json& json, std::string_view name) { json = name; }

std::string_view ReadName(const nlohmann::json& json) {
  // Null unless the value is a string; the returned view lasts only as long as that string.
  const auto* name = json.get_ptr<const std::string*>();
  return name ? std::string_view(*name) : std::string_view();
}

}  // namespace world::detail
