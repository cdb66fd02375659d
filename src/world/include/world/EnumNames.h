#pragma once

#include <algorithm>
#include <array>
#include <concepts>
#include <cstddef>
#include <nlohmann/json_fwd.hpp>
#include <optional>
#include <string_view>
#include <variant>

// Enumerations by name, as documents and agent tools write them. Each has one table beside it:
//   constexpr auto GetEnumNames(WrapMode) {
//     using enum WrapMode;
//     return std::to_array<EnumName<WrapMode>>({{kBlack, "Black"}, {kClamp, "Clamp"}, {kRepeat, "Repeat"}});
//   }
// The first row stands for every name and value that the table lacks.
namespace world {

template <class E>
struct EnumName {
  E value;
  std::string_view name;
};

template <class E>
concept NamedEnum = requires(E value) {
  GetEnumNames(value);
};

template <NamedEnum E>
constexpr std::string_view GetName(E value) {
  constexpr auto kNames = GetEnumNames(E{});
  const auto found = std::ranges::find(kNames, value, &EnumName<E>::value);
  return found == kNames.end() ? kNames.front().name : found->name;
}

// Empty for a name that no value has.
template <NamedEnum E>
constexpr std::optional<E> FindByName(std::string_view name) {
  constexpr auto kNames = GetEnumNames(E{});
  const auto found = std::ranges::find(kNames, name, &EnumName<E>::name);
  return found == kNames.end() ? std::nullopt : std::optional(found->value);
}

// Whether a kind has the place in a variant that its name has in the enumeration of kinds. Where `type` names what a
// variant holds, its index is taken for the type, so this must be true of all of them.
template <class Variant, auto kType, class Kind>
concept HasPlaceOf = std::same_as < std::variant_alternative_t < static_cast<std::size_t>(kType)
, Variant >, Kind > ;

namespace detail {

void WriteName(nlohmann::json& json, std::string_view name);
// Empty for anything but a string.
std::string_view ReadName(const nlohmann::json& json);

}  // namespace detail

template <NamedEnum E>
void to_json(nlohmann::json& json, const E& value) {
  detail::WriteName(json, GetName(value));
}

// Never fails.
template <NamedEnum E>
void from_json(const nlohmann::json& json, E& value) {
  value = FindByName<E>(detail::ReadName(json)).value_or(GetEnumNames(E{}).front().value);
}

}  // namespace world
