/*
 * Converts between the JSON of tool calls and the math types of the application. Numbers on the
 * way out are rounded for reading, and numbers on the way in are checked to fit a float before
 * they are narrowed. ReadPoint builds on ReadFloats, which makes one list of a single number or an
 * array.
 */
#include "tools/Values.h"

#include <cmath>
#include <limits>

namespace mcp {

// Widens before it scales, so that 0.1f comes out as 0.1 and not with the digits of its float
// error.
double Round(float value) { return std::round(static_cast<double>(value) * 1000) / 1000; }

json ToJson(const cgmath::Vector3f& vector) { return {Round(vector.x), Round(vector.y), Round(vector.z)}; }

json ToJson(const cgmath::Point3f& point) { return ToJson(cgmath::ToVector(point)); }

json ToJson(const cgmath::Bounds3f& bounds) { return {{"min", ToJson(bounds.min)}, {"max", ToJson(bounds.max)}}; }

json ToJson(const cgmath::RgbColor<float>& color) {
  return {{"r", Round(color.r)}, {"g", Round(color.g)}, {"b", Round(color.b)}};
}

json ToJson(cgmath::Size<int> size) { return {{"width", size.width}, {"height", size.height}}; }

ToolResult AnswerWithNotes(json answer, const std::vector<std::string>& notes) {
  // Without notes the key is left out altogether.
  if (!notes.empty()) answer["notes"] = notes;
  return ToolResult::Json(answer);
}

// When several are given, the order of `names` decides. The view points to the caller's name, not
// into the arguments.
std::optional<std::string_view> FindGiven(const json& arguments, std::initializer_list<std::string_view> names) {
  for (const std::string_view name : names) {
    if (arguments.contains(name)) return name;
  }
  return std::nullopt;
}

void ReadIfGiven(const json& arguments, std::string_view name, cgmath::RgbColor<float>& color) {
  if (const auto given = arguments.find(name); given != arguments.end()) {
    color = {given->at("r"), given->at("g"), given->at("b")};
  }
}

std::vector<float> ReadFloats(const json& arguments, std::string_view name) {
  std::vector<float> numbers;
  if (!arguments.contains(name)) return numbers;

  // To the JSON library a single number is a range of one.
  for (const json& given : arguments.at(name)) {
    const double number = given;
    // Has to precede the cast, which is undefined for a double beyond the float range, such as
    // 1e39.
    if (std::abs(number) > std::numeric_limits<float>::max()) Refuse("{} is too large for {}.", number, name);
    numbers.push_back(static_cast<float>(number));
  }
  return numbers;
}

std::optional<cgmath::Point3f> ReadPoint(const json& arguments, std::string_view name) {
  const std::vector<float> xyz = ReadFloats(arguments, name);
  // An empty array counts as not given, while one or two numbers make at() throw.
  if (xyz.empty()) return std::nullopt;
  return cgmath::Point3f{xyz.at(0), xyz.at(1), xyz.at(2)};
}

std::optional<cgmath::Vector3f> GetDirection(const cgmath::Point3f& from, const cgmath::Point3f& to,
                                             float min_distance) {
  // In double, the difference of two huge floats of opposite sign doesn't overflow.
  const double x = double{to.x} - from.x, y = double{to.y} - from.y, z = double{to.z} - from.z;
  const double distance = std::hypot(x, y, z);
  // Written as a negation so that a NaN distance is turned down too. The minimum should be above
  // zero, or equal points would divide zero by zero.
  if (!(distance >= min_distance)) return std::nullopt;
  return cgmath::Vector3f{static_cast<float>(x / distance), static_cast<float>(y / distance),
                          static_cast<float>(z / distance)};
}

}  // namespace mcp
