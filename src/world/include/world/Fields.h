#pragma once

#include <array>
#include <cstdint>
#include <stdexcept>
#include <string_view>
#include <variant>

#include "cgmath/Color.h"
#include "util/UUID.h"

// What can be set in a component, and within which bounds. Each kind of component has one table, which the editor and
// the agent tools both read; defaults are the members' own. Documents and the command line are not bound by the ranges.
namespace world {

struct Range {
  double minimum = 0;
  double maximum = 0;
};

enum class Unit { kNone, kMetres, kDegrees, kKelvin, kStops, kWatts, kWattsPerSquareMetre, kPerSquareMetre };

template <class Component>
struct Field {
  std::variant<float Component::*, int Component::*, std::uint32_t Component::*, bool Component::*,
               cgmath::RgbColor<float> Component::*, util::UUID Component::*>
      member;             // an id is that of a texture
  std::string_view name;  // as agents know it
  Range range;            // of numbers
  Unit unit = Unit::kNone;
  std::variant<float, cgmath::RgbColor<float>> constant;  // which a new component has in place of a texture
};

// The table of a component: `for (const auto& field : kFields<NishitaSky>)`.
template <class Component>
inline constexpr std::array<Field<Component>, 0> kFields{};

// The row of a member: `GetField(&NishitaSky::sun_size_degrees).range`.
template <class Component, class T>
constexpr const Field<Component>& GetField(T Component::*member) {
  for (const Field<Component>& field : kFields<Component>) {
    const auto* candidate = std::get_if<T Component::*>(&field.member);
    if (candidate && *candidate == member) return field;
  }
  throw std::logic_error("The member has no row in its field table.");
}

}  // namespace world
