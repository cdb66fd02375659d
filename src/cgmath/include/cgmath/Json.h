/*
 * Connects the geometry and colour types with nlohmann's JSON. Each JsonFields overload lists the
 * keys of a type with the members they belong to, and the generic to_json and from_json work from
 * these lists. They stand in the namespace of the types because nlohmann finds them by
 * argument-dependent lookup. Overloads for tuples and colours replace the generic reading by a
 * stricter one, while the matrix and the affine transform have functions of their own.
 */
#pragma once

#include <nlohmann/json.hpp>
#include <tuple>

#include "cgmath/Affine3d.h"
#include "cgmath/Color.h"
#include "cgmath/LookAt.h"
#include "cgmath/Size.h"
#include "cgmath/Tuple.h"
#include "cgmath/Vector.h"
#include "util/JsonFields.h"

// Geometry and colours in JSON. Points and sizes may lack coordinates; tuples and colours are complete or zero.
namespace cgmath {

// The argument only selects the overload; its value is not used.
constexpr auto JsonFields(const Point2f&) {
  return std::tuple{util::JsonField{"x", &Point2f::x}, util::JsonField{"y", &Point2f::y}};
}

// Limits the template below to these three types, which share their member names. Without it the
// template would accept every type.
template <class T>
concept Coordinates3 = std::same_as<T, Point3f> || std::same_as<T, Vector3f> || std::same_as<T, Normal3f>;

template <Coordinates3 T>
constexpr auto JsonFields(const T&) {
  return std::tuple{util::JsonField{"x", &T::x}, util::JsonField{"y", &T::y}, util::JsonField{"z", &T::z}};
}

template <class T>
constexpr auto JsonFields(const Size<T>&) {
  return std::tuple{util::JsonField{"width", &Size<T>::width}, util::JsonField{"height", &Size<T>::height}};
}

constexpr auto JsonFields(const LookAt&) {
  return std::tuple{util::JsonField{"position", &LookAt::position}, util::JsonField{"target", &LookAt::target},
                    util::JsonField{"up", &LookAt::up}};
}

template <class T>
constexpr auto JsonFields(const Tuple2<T>&) {
  return std::tuple{util::JsonField{"x", &Tuple2<T>::x}, util::JsonField{"y", &Tuple2<T>::y}};
}

template <class T>
constexpr auto JsonFields(const Tuple3<T>&) {
  return std::tuple{util::JsonField{"x", &Tuple3<T>::x}, util::JsonField{"y", &Tuple3<T>::y},
                    util::JsonField{"z", &Tuple3<T>::z}};
}

template <class T>
constexpr auto JsonFields(const RgbColor<T>&) {
  return std::tuple{util::JsonField{"r", &RgbColor<T>::r}, util::JsonField{"g", &RgbColor<T>::g},
                    util::JsonField{"b", &RgbColor<T>::b}};
}

// Also writes the tuples and colours, which differ from the rest only in how they are read.
template <util::HasJsonFields T>
void to_json(nlohmann::json& json, const T& value) {
  json = util::WriteJson(value);
}

template <util::HasJsonFields T>
void from_json(const nlohmann::json& json, T& value) {
  util::ReadOrDefault(json, value);
}

// Both this and the generic from_json fit a Tuple2; the compiler prefers this one as the more
// specialised template. The same holds for the two below.
template <class T>
void from_json(const nlohmann::json& json, Tuple2<T>& value) {
  util::ReadAllOrNothing(json, value);
}

template <class T>
void from_json(const nlohmann::json& json, Tuple3<T>& value) {
  util::ReadAllOrNothing(json, value);
}

template <class T>
void from_json(const nlohmann::json& json, RgbColor<T>& value) {
  util::ReadAllOrNothing(json, value);
}

// Nine numbers, row by row. Anything else is the identity.
void to_json(nlohmann::json& json, const Matrix3x3& matrix);
// Being no template, it would also win over the generic from_json.
void from_json(const nlohmann::json& json, Matrix3x3& matrix);

// What is missing comes from the identity.
void to_json(nlohmann::json& json, const Affine3d& transform);
void from_json(const nlohmann::json& json, Affine3d& transform);

}  // namespace cgmath
