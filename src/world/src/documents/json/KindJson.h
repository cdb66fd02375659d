#pragma once

#include <cstddef>
#include <nlohmann/json.hpp>
#include <string_view>
#include <utility>
#include <variant>

// Components that are one of several kinds write the kind's name beside the kind's own members.
namespace world {

inline nlohmann::json WriteKind(std::string_view type, nlohmann::json data) {
  return {{"type", type}, {"data", std::move(data)}};
}

// Makes the variant hold its alternative of that index, read from `json`.
template <class Variant>
void ReadKind(const nlohmann::json& json, std::size_t index, Variant& variant) {
  const auto read = [&]<std::size_t I>(std::integral_constant<std::size_t, I>) {
    if (I == index) variant = json.get<std::variant_alternative_t<I, Variant>>();
  };
  [&]<std::size_t... I>(std::index_sequence<I...>) { (read(std::integral_constant<std::size_t, I>()), ...); }
  (std::make_index_sequence<std::variant_size_v<Variant>>());
}

}  // namespace world
