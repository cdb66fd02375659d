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
  } else if constexpr (std::is_same_v<T, cgmath::RgbColor<float>>) {
    return {field.name, MakeColorSchema(description)};
  } else if constexpr (std::is_same_v<T, util::UUID>) {
    const bool is_color = std::holds_alternative<cgmath::RgbColor<float>>(field.constant);
    return {field.name, is_color ? MakeColorSchema(description) : MakeNumberSchema(field.range, description)};
  } else if constexpr (std::is_integral_v<T>) {
    return {field.name, MakeIntegerSchema(field.range, description)};
  } else {
    return {field.name, MakeNumberSchema(field.range, description)};
  }
}

// Calls a function with each field of a component and its value.
template <class Component, class Function>
void ForEachField(Component& component, Function function) {
  for (const auto& field : world::kFields<std::remove_const_t<Component>>) {
    std::visit([&](auto member) { function(field, component.*member); }, field.member);
  }
}

enum class Precision { kRounded, kExact };

template <class T>
json WriteValue(const T& value, Precision precision = Precision::kRounded) {
  if constexpr (std::is_same_v<T, cgmath::RgbColor<float>>) {
    return ToJson(value);
  } else if constexpr (std::is_same_v<T, float>) {
    return precision == Precision::kRounded ? Round(value) : value;
  } else {
    return value;
  }
}

// Adds all fields of a component to an answer.
template <class Component>
void WriteFields(const Component& component, json& answer, Precision precision = Precision::kRounded) {
  ForEachField(component,
               [&](const auto& field, const auto& value) { answer[field.name] = WriteValue(value, precision); });
}

// Overwrites those fields of a component that are among the arguments.
template <class Component>
void ReadFields(const json& arguments, Component& component) {
  ForEachField(component, [&](const auto& field, auto& value) { ReadIfGiven(arguments, field.name, value); });
}

}  // namespace mcp
