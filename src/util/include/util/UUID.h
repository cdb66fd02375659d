#pragma once

#include <fmt/core.h>

#include <compare>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <nlohmann/json_fwd.hpp>

namespace util {

// The identity of a world entity, stable across saves. By convention the value 0 names nothing.
class UUID {
 public:
  // Draws a new random value, never 0. Safe on any thread.
  UUID();
  constexpr explicit UUID(std::uint64_t value) : value_(value) {}

  constexpr std::uint64_t Value() const { return value_; }

  friend constexpr auto operator<=>(UUID, UUID) = default;

 private:
  std::uint64_t value_;
};

void to_json(nlohmann::json& json, UUID uuid);
void from_json(const nlohmann::json& json, UUID& uuid);

}  // namespace util

template <>
struct std::hash<util::UUID> {
  std::size_t operator()(util::UUID uuid) const noexcept { return uuid.Value(); }
};

template <>
struct fmt::formatter<util::UUID> : fmt::formatter<std::uint64_t> {
  template <typename Context>
  auto format(util::UUID uuid, Context& context) const {
    return fmt::formatter<std::uint64_t>::format(uuid.Value(), context);
  }
};
