#pragma once

#include <concepts>
#include <type_traits>

#include "cgmath/Tuple.h"

// Bools, floats and ints are always kept as three components. Whoever asks for one or two means the leading ones.
namespace scenegraph {

template <class T>
struct Shape {
  using Element = T;
  static constexpr int kDims = 1;
};

template <class T>
struct Shape<cgmath::Tuple2<T>> {
  using Element = T;
  static constexpr int kDims = 2;
};

template <class T>
struct Shape<cgmath::Tuple3<T>> {
  using Element = T;
  static constexpr int kDims = 3;
};

template <class T>
using ElementOf = typename Shape<T>::Element;

// One, two or three of `Element`.
template <class T, class Element>
concept ComponentsOf = std::same_as<ElementOf<T>, Element>;

template <class T>
concept HasComponents = std::is_arithmetic_v<ElementOf<T>>;

template <HasComponents T>
T Leading(const cgmath::Tuple3<ElementOf<T>>& all) {
  if constexpr (Shape<T>::kDims == 1) return all.x;
  if constexpr (Shape<T>::kDims == 2) return {all.x, all.y};
  if constexpr (Shape<T>::kDims == 3) return all;
}

// Three components: those given, then those of `rest`.
template <HasComponents T>
cgmath::Tuple3<ElementOf<T>> Padded(const T& leading, const cgmath::Tuple3<ElementOf<T>>& rest = {}) {
  if constexpr (Shape<T>::kDims == 1) return {leading, rest.y, rest.z};
  if constexpr (Shape<T>::kDims == 2) return {leading.x, leading.y, rest.z};
  if constexpr (Shape<T>::kDims == 3) return leading;
}

}  // namespace scenegraph
