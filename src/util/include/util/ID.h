#pragma once

#include <fmt/core.h>

#include <cstddef>
#include <functional>

namespace util {

// An integer id of a host object. The tag keeps ids of different kinds of objects apart; the value
// `Invalid` names no object.
template <typename Tag, typename T, T Invalid>
class ID {
 public:
  using ValueType = T;

  constexpr ID() = default;
  constexpr explicit ID(T value) : value_(value) {}

  constexpr T Value() const { return value_; }
  constexpr bool IsValid() const { return value_ != Invalid; }

  friend constexpr bool operator==(ID, ID) = default;

 private:
  T value_ = Invalid;
};

}  // namespace util

template <typename Tag, typename T, T Invalid>
struct std::hash<util::ID<Tag, T, Invalid>> {
  std::size_t operator()(util::ID<Tag, T, Invalid> id) const noexcept { return std::hash<T>()(id.Value()); }
};

template <typename Tag, typename T, T Invalid>
struct fmt::formatter<util::ID<Tag, T, Invalid>> : fmt::formatter<T> {
  template <typename Context>
  auto format(util::ID<Tag, T, Invalid> id, Context& context) const {
    return fmt::formatter<T>::format(id.Value(), context);
  }
};
