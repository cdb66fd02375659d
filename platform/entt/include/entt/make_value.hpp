#pragma once

#include <type_traits>
#include <utility>

namespace entt::detail {

// Creates a value from its constructor's arguments or, for a plain structure, from those of its fields.
template <typename Type, typename... Args>
Type make_value(Args&&... args) {
  if constexpr (std::is_constructible_v<Type, Args...>) {
    return Type(std::forward<Args>(args)...);
  } else {
    return Type{std::forward<Args>(args)...};
  }
}

}  // namespace entt::detail
