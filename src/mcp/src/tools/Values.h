#pragma once

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "cgmath/Bounds.h"
#include "cgmath/Color.h"
#include "cgmath/Size.h"
#include "cgmath/Vector.h"
#include "tools/Tool.h"

// Values as agents write and read them.
namespace mcp {

// To three decimals, halves away from zero.
double Round(float value);

json ToJson(const cgmath::Vector3f& vector);
json ToJson(const cgmath::Point3f& point);
json ToJson(const cgmath::Bounds3f& bounds);
json ToJson(const cgmath::RgbColor<float>& color);
json ToJson(cgmath::Size<int> size);

// A result with remarks under "notes", if there are any.
ToolResult AnswerWithNotes(json answer, const std::vector<std::string>& notes);

// The first of these names that is among the arguments.
std::optional<std::string_view> FindGiven(const json& arguments, std::initializer_list<std::string_view> names);

// Overwrites the value if the argument is given.
template <class T>
void ReadIfGiven(const json& arguments, std::string_view name, T& value) {
  if (const auto given = arguments.find(name); given != arguments.end()) value = given->get<T>();
}
void ReadIfGiven(const json& arguments, std::string_view name, cgmath::RgbColor<float>& color);

// An argument whose numbers have no bounds in the schema: one number or an array, empty if it isn't given. Refuses the
// call for a number that a float can't hold.
std::vector<float> ReadFloats(const json& arguments, std::string_view name);
std::optional<cgmath::Point3f> ReadPoint(const json& arguments, std::string_view name);

// The unit vector from one point to another, however far apart. Empty when they are closer than `min_distance`.
std::optional<cgmath::Vector3f> GetDirection(const cgmath::Point3f& from, const cgmath::Point3f& to,
                                             float min_distance);

}  // namespace mcp
