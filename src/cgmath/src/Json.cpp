/*
 * Stores a matrix as a flat array in the order of its values, and a transform as an object with
 * "m" and "t".
 */
#include "cgmath/Json.h"

namespace cgmath {

void to_json(nlohmann::json& json, const Matrix3x3& matrix) {
  json = nlohmann::json::array();
  for (std::size_t i = 0; i < matrix.values.size(); ++i) {
    json.push_back(util::WriteJson(matrix.values[i], kIdentity3x3.values[i]));
  }
}

void from_json(const nlohmann::json& json, Matrix3x3& matrix) {
  // Starting from the identity means that JSON of another shape, such as an array of 8 numbers,
  // gives the identity and not the caller's old matrix.
  matrix = kIdentity3x3;
  if (!json.is_array() || json.size() != matrix.values.size()) return;
  for (std::size_t i = 0; i < matrix.values.size(); ++i) util::ReadJson(json[i], matrix.values[i]);
}

void to_json(nlohmann::json& json, const Affine3d& transform) { json = {{"m", transform.m}, {"t", transform.t}}; }

void from_json(const nlohmann::json& json, Affine3d& transform) {
  transform = kIdentityTransform;
  if (!json.is_object()) return;
  if (const auto m = json.find("m"); m != json.end()) m->get_to(transform.m);
  if (const auto t = json.find("t"); t != json.end()) t->get_to(transform.t);
}

}  // namespace cgmath
