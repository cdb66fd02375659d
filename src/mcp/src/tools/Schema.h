#pragma once

#include <string_view>
#include <vector>

#include "tools/Tool.h"
#include "world/EnumNames.h"
#include "world/Fields.h"

// The pieces of which the tools' JSON schemas are made. Bounds are inclusive.
namespace mcp {

json MakeNumberSchema(world::Range range, std::string_view description);
json MakeIntegerSchema(world::Range range, std::string_view description);
json MakeBooleanSchema(std::string_view description);
json MakeStringSchema(std::string_view description);
json MakeEnumSchema(const std::vector<std::string_view>& names, std::string_view description);

// The names of some values of an enumeration, the usual one first.
template <world::NamedEnum E>
json MakeEnumSchema(std::initializer_list<E> values, std::string_view description) {
  std::vector<std::string_view> names;
  for (const E value : values) names.push_back(world::GetName(value));
  return MakeEnumSchema(names, description);
}

// The names of all its values.
template <world::NamedEnum E>
json MakeEnumSchema(std::string_view description) {
  std::vector<std::string_view> names;
  for (const auto& row : GetEnumNames(E{})) names.push_back(row.name);
  return MakeEnumSchema(names, description);
}

json MakeStringArraySchema(std::string_view description);

// Three numbers: a point or a direction.
json MakeNumberArraySchema(std::string_view description);
json MakeColorSchema(std::string_view description);

// An object that has no other properties than these. `keywords` are added, as in {{"minProperties", 1}}.
json MakeObjectSchema(json properties, const json& keywords = json::object());

// The bounds as a float holds them. At run time GCC 12 drops the rounding when it turns the pair into a vector.
consteval world::Range RoundToFloat(world::Range range) {
  return {static_cast<float>(range.minimum), static_cast<float>(range.maximum)};
}

}  // namespace mcp
