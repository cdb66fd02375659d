#include "util/VersionNumber.h"

#include <fmt/core.h>

#include <nlohmann/json.hpp>

namespace util {

std::string VersionNumber::ToString() const {
  return fmt::format("{}.{}.{}", value_ / 1'000'000, value_ % 1'000'000 / 1'000, value_ % 1'000);
}

void to_json(nlohmann::json& json, VersionNumber version) { json = {{"version_number", version.Value()}}; }

void from_json(const nlohmann::json& json, VersionNumber& version) {
  version = VersionNumber(json.is_object() ? json.value("version_number", std::uint32_t{0}) : 0);
}

}  // namespace util
