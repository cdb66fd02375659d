#pragma once

#include <string_view>
#include <vector>

#include "sketchup/Model.h"

// The host computes in double precision and with matrices that lie column by column.
namespace sketchup {

inline constexpr SUTransformation kIdentity{{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}};

inline SUVector3D operator+(const SUVector3D& a, const SUVector3D& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
inline SUVector3D operator-(const SUVector3D& a, const SUVector3D& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
inline SUVector3D operator*(const SUVector3D& v, double factor) { return {v.x * factor, v.y * factor, v.z * factor}; }
inline double Dot(const SUVector3D& a, const SUVector3D& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
SUVector3D Cross(const SUVector3D& a, const SUVector3D& b);
// Zero stays zero.
SUVector3D Normalize(const SUVector3D& v);

SUTransformation operator*(const SUTransformation& outer, const SUTransformation& inner);
SUVector3D TransformPoint(const SUTransformation& transform, const SUVector3D& point);
SUVector3D TransformNormal(const SUTransformation& transform, const SUVector3D& normal);

// The identity when the object has no such property.
SUTransformation GetTransform(const Object& object, std::string_view name);
// From what is open for editing into the model.
SUTransformation GetEditTransform();
std::vector<SUVector3D> GetPoints(const Object& face);

}  // namespace sketchup
