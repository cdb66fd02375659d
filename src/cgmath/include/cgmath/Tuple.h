#pragma once

namespace cgmath {

// A few values of one type without a geometric meaning: pixels, indices, scale factors.
template <class T>
struct Tuple2 {
  T x{}, y{};

  friend constexpr bool operator==(const Tuple2&, const Tuple2&) = default;
};

template <class T>
struct Tuple3 {
  T x{}, y{}, z{};

  friend constexpr bool operator==(const Tuple3&, const Tuple3&) = default;
};

template <class T>
struct Tuple4 {
  T x{}, y{}, z{}, w{};

  friend constexpr bool operator==(const Tuple4&, const Tuple4&) = default;
};

}  // namespace cgmath
