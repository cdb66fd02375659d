#pragma once

#include <algorithm>
#include <cmath>
#include <concepts>
#include <cstdint>
#include <limits>
#include <nlohmann/json.hpp>
#include <utility>

namespace util {

namespace detail {

template <class T, class Source>
T NearestValue(Source number) {
  using Limits = std::numeric_limits<T>;
  if constexpr (std::floating_point<T>) {
    // Infinity and "not a number" only occur in JSON that was never text.
    if (!std::isfinite(static_cast<double>(number))) return T{};
    return static_cast<T>(std::clamp<double>(static_cast<double>(number), Limits::lowest(), Limits::max()));
  } else if constexpr (std::floating_point<Source>) {
    if (std::isnan(number)) return T{};
    if (number >= static_cast<Source>(Limits::max())) return Limits::max();
    if (number <= static_cast<Source>(Limits::min())) return Limits::min();
    return static_cast<T>(number);
  } else {
    if (std::cmp_greater(number, Limits::max())) return Limits::max();
    if (std::cmp_less(number, Limits::min())) return Limits::min();
    return static_cast<T>(number);
  }
}

}  // namespace detail

// The value of T that is nearest to a number in JSON; fractions are cut off for integers. Throws the library's type
// error for anything else. Up to 32 bits booleans pass as 0 and 1; an id of 64 bits is never meant by one.
template <class T>
T ReadJsonNumber(const nlohmann::json& json) {
  if (json.is_number_unsigned()) return detail::NearestValue<T>(json.get<std::uint64_t>());
  if (json.is_number_integer()) return detail::NearestValue<T>(json.get<std::int64_t>());
  if (json.is_boolean() && sizeof(T) <= 4) return static_cast<T>(json.get<bool>());
  return detail::NearestValue<T>(json.get<double>());
}

}  // namespace util
