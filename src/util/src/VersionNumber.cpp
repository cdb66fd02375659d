/*
 * Converts a version packed into one integer to text and JSON.
 */
#include "util/VersionNumber.h"

#include <fmt/core.h>

#include <nlohmann/json.hpp>

#include "util/JsonNumber.h"

namespace util {

std::string VersionNumber::ToString() const {
  // Three decimal digits each for the last two parts: 2013005 gives "2.13.5".
  return fmt::format("{}.{}.{}", value_ / 1'000'000, value_ % 1'000'000 / 1'000, value_ % 1'000);
}

void to_json(nlohmann::json& json, VersionNumber version) { json = {{"version_number", version.Value()}}; }

void from_json(const nlohmann::json& json, VersionNumber& version) {
  // Reset first, so that JSON without the number leaves no old value.
  version = VersionNumber();
  if (!json.is_object()) return;
  const auto number = json.find("version_number");
  if (number != json.end()) version = VersionNumber(ReadJsonNumber<std::uint32_t>(*number));
}

}  // namespace util
