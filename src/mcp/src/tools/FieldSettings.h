#pragma once

#include <string_view>
#include <type_traits>
#include <variant>

#include "tools/Schema.h"
#include "tools/Values.h"
#include "world/Fields.h"

// The settings that stand in the world's field tables, which give their names and bounds.
namespace mcp {

// One of the properties of a schema: the pair of a name and its schema.
template <class Component, class T>
json DescribeField(T Component::*member, std::string_view description) {
  const world::Field<Component>& field = world::GetField(member);
  if constexpr (std::is_same_v<T, bool>) {
    return {field.name, MakeBooleanSchema(description)};
  } else if constexpr (std::is_integral_v<T>) {
    return {field.name, MakeIntegerSchema(field.range, description)};
  } else {
    return {field.name, MakeNumberSchema(field.range, description)};
  }
}

enum class Precision { kRounded, kExact };

// Adds all fields of a component to an answer.
template <class Component>
void WriteFields(const Component& component, json& answer, Precision precision = Precision::kRounded) {
  for (const auto& field : world::kFields<Component>) {
    json& value = answer[field.name];
    std::visit([&](auto member) { value = component.*member; }, field.member);
    if (value.is_number_float() && precision == Precision::kRounded) value = Round(value.get<float>());
  }
}

// Overwrites those fields of a component that are among the arguments.
template <class Component>
void ReadFields(const json& arguments, Component& component) {
  for (const auto& field : world::kFields<Component>) {
    std::visit([&](auto member) { ReadIfGiven(arguments, field.name, component.*member); }, field.member);
  }
}

}  // namespace mcp
