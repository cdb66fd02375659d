/*
 * Describes a rectangle by its least corner and its extent, and tests whether a point lies in it.
 */
#pragma once

#include "cgmath/Vector.h"

namespace cgmath {

template <class T>
struct Rectangle {
  T x{}, y{}, width{}, height{};

  friend constexpr bool operator==(const Rectangle&, const Rectangle&) = default;
};

// Edges count as inside.
constexpr bool Contains(const Rectangle<float>& rectangle, const Point2f& point) {
  // With x = 10 and a width of 5, both 10 and 15 are inside. A negative extent contains nothing.
  return point.x >= rectangle.x && point.x <= rectangle.x + rectangle.width && point.y >= rectangle.y &&
         point.y <= rectangle.y + rectangle.height;
}

}  // namespace cgmath
