/*
 * Pairs a width and a height of one type, both zero by default.
 */
#pragma once

namespace cgmath {

template <class T>
struct Size {
  T width{}, height{};

  friend constexpr bool operator==(const Size&, const Size&) = default;
};

}  // namespace cgmath
