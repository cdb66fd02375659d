/*
 * Reads the params of a node from JSON, led by the node's own param infos: each info names the key
 * to look for and the type to read. Single numbers and booleans are stored as objects with x, y
 * and z, arrays as flat lists, and bytes as Base64 text. Numbers that do not fit their type and
 * transforms of the wrong length throw a SceneGraphError; values of the wrong JSON kind make the
 * JSON library throw.
 */
#include "ParamJson.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <nlohmann/json.hpp>
#include <utility>

#include "logging/Check.h"
#include "scenegraph/SceneGraphError.h"
#include "util/Base64.h"

namespace scenegraph {

namespace {

using nlohmann::json;

// Nine matrix values followed by three for the translation.
constexpr std::size_t kFloatsPerTransform = 12;

template <class T>
T Read(const json& value) {
  if constexpr (std::same_as<T, bool> || std::same_as<T, std::string>) {
    return value.get<T>();
  } else {
    // A double holds every number of 32 bits. The largest float, in the digits that it is written with, lies a little
    // beyond itself.
    using Limits = std::numeric_limits<T>;
    const double number = value.get<double>();
    const double nearest = std::clamp<double>(number, Limits::lowest(), Limits::max());
    // Whole types reject fractions and overflow in one comparison: 3.5 truncates to 3, and
    // 3000000000 read as int is clamped to 2147483647, so neither equals its input. A float
    // slightly above the largest one passes and is clamped to it, which keeps the cast in range.
    const bool fits = Limits::is_integer ? std::trunc(nearest) == number : std::abs(number) <= 3.4028235e38;
    if (!fits) throw SceneGraphError("The number {} does not fit its type.", number);
    return static_cast<T>(nearest);
  }
}

template <class T>
cgmath::Tuple3<T> ReadComponents(const json& value) {
  // A missing component throws, so even a single value needs the three keys.
  return {Read<T>(value.at("x")), Read<T>(value.at("y")), Read<T>(value.at("z"))};
}

template <class T>
std::vector<T> ReadArray(const json& value) {
  std::vector<T> array;
  // Throws if the value is not an array, so a lone number is not taken as a list of one.
  for (const json& element : value.get_ref<const json::array_t&>()) array.push_back(Read<T>(element));
  return array;
}

cgmath::Affine3d ToTransform(const float* numbers) {
  // The caller must supply 12 readable floats from this pointer on.
  cgmath::Affine3d transform{.t = {numbers[9], numbers[10], numbers[11]}};
  std::copy_n(numbers, 9, transform.m.values.begin());
  return transform;
}

cgmath::Affine3d ReadTransform(const json& value) {
  const auto numbers = ReadArray<float>(value);
  if (numbers.size() != kFloatsPerTransform) throw SceneGraphError("Expected 12 floats for affine transformation.");
  return ToTransform(numbers.data());
}

std::vector<cgmath::Affine3d> ReadTransforms(const json& value) {
  const auto numbers = ReadArray<float>(value);
  if (numbers.size() % kFloatsPerTransform != 0) {
    throw SceneGraphError("Expected a multiple of 12 floats for affine transformation.");
  }
  std::vector<cgmath::Affine3d> transforms;
  // 24 floats give two transforms, starting at 0 and 12. An empty array gives none.
  for (std::size_t i = 0; i < numbers.size(); i += kFloatsPerTransform) transforms.push_back(ToTransform(&numbers[i]));
  return transforms;
}

void ReadSingleParam(const json& value, const ParamInfo& param, Node& node) {
  switch (param.type) {
    case ParamTypeId::kAffine3d:
      return node.SetParam(param.id, ReadTransform(value));
    case ParamTypeId::kBool:
      return node.SetParam(param.id, ReadComponents<bool>(value));
    case ParamTypeId::kFloat:
      return node.SetParam(param.id, ReadComponents<float>(value));
    case ParamTypeId::kInt:
      return node.SetParam(param.id, ReadComponents<int>(value));
    case ParamTypeId::kPath:
      return node.SetParam(param.id, util::ToPath(Read<std::string>(value)));
    case ParamTypeId::kString:
      return node.SetParam(param.id, Read<std::string>(value));
    case ParamTypeId::kAffine2d:
    case ParamTypeId::kByte:
      return;  // documents have no form for them
  }
}

void ReadArrayParam(const json& value, const ParamInfo& param, Node& node) {
  const auto set = [&]<class T>(std::vector<T> array) {
    // The array is moved into shared const storage, so its elements are not copied.
    node.SetArrayParam(param.id, std::make_shared<const std::vector<T>>(std::move(array)));
  };
  switch (param.type) {
    case ParamTypeId::kAffine3d:
      return set(ReadTransforms(value));
    case ParamTypeId::kBool:
      return set(ReadArray<bool>(value));
    case ParamTypeId::kByte:
      return set(util::FromBase64(Read<std::string>(value)));
    case ParamTypeId::kFloat:
      return set(ReadArray<float>(value));
    case ParamTypeId::kInt:
      return set(ReadArray<int>(value));
    case ParamTypeId::kString:
      return set(ReadArray<std::string>(value));
    case ParamTypeId::kAffine2d:
    case ParamTypeId::kPath:
      CHECK(false, "Deserialization of param type '{}' not supported", ToString(param.type));
  }
}

}  // namespace

// Negative, fractional or too large ids throw instead of wrapping round to another node's id.
std::uint32_t ReadNodeId(const json& value) { return Read<std::uint32_t>(value); }

void ReadParams(const json& params, Node& node) {
  // Keys that the node type does not know are ignored, and a param without a key keeps its present
  // value.
  for (const ParamInfo& param : node.GetInfo().params) {
    const auto value = params.find(ToString(param.id));
    if (value != params.end()) (param.is_array ? ReadArrayParam : ReadSingleParam)(*value, param, node);
  }
}

}  // namespace scenegraph
