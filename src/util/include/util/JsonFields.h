#pragma once

#include <cmath>
#include <concepts>
#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <tuple>
#include <type_traits>

#include "util/JsonNumber.h"

// Structures as JSON objects with a key for each member. A structure lists its members once, in a function beside it:
//   constexpr auto JsonFields(const Size&) {
//     return std::tuple{util::JsonField{"width", &Size::width}, util::JsonField{"height", &Size::height}};
//   }
// Unknown keys are ignored everywhere, and a key that is there must hold a value of the right kind.
namespace util {

template <class Owner, class Member>
struct JsonField {
  const char* key;
  Member Owner::*member;
};

template <class T>
concept HasJsonFields = requires(const T& value) {
  JsonFields(value);
};

template <class T>
inline constexpr bool kIsOptional = false;
template <class T>
inline constexpr bool kIsOptional<std::optional<T>> = true;

// A number that JSON can't hold becomes the one in `fallback`. An absent value is null.
template <class T>
nlohmann::json WriteJson(const T& value, const T& fallback = T{}) {
  if constexpr (std::floating_point<T>) {
    return std::isfinite(value) ? value : fallback;
  } else if constexpr (kIsOptional<T>) {
    return value ? WriteJson(*value) : nlohmann::json();
  } else if constexpr (HasJsonFields<T>) {
    nlohmann::json json = nlohmann::json::object();
    std::apply(
        [&](const auto&... field) {
          ((json[field.key] = WriteJson(value.*field.member, fallback.*field.member)), ...);
        },
        JsonFields(value));
    return json;
  } else {
    return value;
  }
}

template <class T>
void ReadJson(const nlohmann::json& json, T& value) {
  if constexpr (std::is_arithmetic_v<T> && !std::same_as<T, bool>) {
    value = ReadJsonNumber<T>(json);
  } else if constexpr (kIsOptional<T>) {
    value.reset();
    if (!json.is_null()) ReadJson(json, value.emplace());
  } else {
    json.get_to(value);
  }
}

// Members without a key stay as they are.
template <HasJsonFields T>
void ReadJsonFields(const nlohmann::json& json, T& value) {
  const auto read = [&](const auto& field) {
    const auto found = json.find(field.key);
    if (found != json.end()) ReadJson(*found, value.*field.member);
  };
  std::apply([&](const auto&... field) { (read(field), ...); }, JsonFields(value));
}

// The rules by which structures are read. They differ in what counts as a structure; members without a key get their
// defaults everywhere but in the last one.

// Anything but an object is a default value.
template <HasJsonFields T>
void ReadLenient(const nlohmann::json& json, T& value) {
  value = T{};
  if (json.is_object()) ReadJsonFields(json, value);
}

// Anything but an object is an error.
template <HasJsonFields T>
void ReadStrict(const nlohmann::json& json, T& value) {
  if (!json.is_object()) {
    throw nlohmann::json::type_error::create(306, std::string("cannot use value() with ") + json.type_name(), &json);
  }
  value = T{};
  ReadJsonFields(json, value);
}

// Null is a default value, anything else that is no object an error.
template <HasJsonFields T>
void ReadOrDefault(const nlohmann::json& json, T& value) {
  if (json.is_null()) {
    value = T{};
  } else {
    ReadStrict(json, value);
  }
}

// Anything but an object with all the keys is a default value.
template <HasJsonFields T>
void ReadAllOrNothing(const nlohmann::json& json, T& value) {
  value = T{};
  const auto has_all = [&](const auto&... field) { return (... && json.contains(field.key)); };
  if (std::apply(has_all, JsonFields(value))) ReadJsonFields(json, value);
}

}  // namespace util
