#pragma once

#include <compare>
#include <cstdint>
#include <nlohmann/json_fwd.hpp>
#include <string>

namespace util {

// A product or document version in one number: major * 1,000,000 + minor * 1,000 + patch.
class VersionNumber {
 public:
  constexpr VersionNumber() = default;
  constexpr explicit VersionNumber(std::uint32_t value) : value_(value) {}
  constexpr VersionNumber(std::uint32_t major, std::uint32_t minor, std::uint32_t patch)
      : value_(major * 1'000'000 + minor * 1'000 + patch) {}

  constexpr std::uint32_t Value() const { return value_; }
  std::string ToString() const;

  friend constexpr auto operator<=>(VersionNumber, VersionNumber) = default;

 private:
  std::uint32_t value_ = 0;
};

void to_json(nlohmann::json& json, VersionNumber version);
void from_json(const nlohmann::json& json, VersionNumber& version);

}  // namespace util
