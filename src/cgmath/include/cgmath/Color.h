#pragma once

namespace cgmath {

// Linear RGB unless a function says otherwise; values may lie outside 0 to 1.
template <class T>
struct RgbColor {
  T r{}, g{}, b{};

  friend constexpr bool operator==(const RgbColor&, const RgbColor&) = default;
};

template <class T>
constexpr RgbColor<T> operator*(const RgbColor<T>& color, T factor) {
  return {color.r * factor, color.g * factor, color.b * factor};
}

}  // namespace cgmath
