/*
 * Converts transforms, colours and tuples to the render library's types, component by component
 * and without changing colour values. ToRadians also converts the unit, for angles kept in
 * degrees.
 */
#pragma once

#include "cgmath/Affine3d.h"
#include "cgmath/Angle.h"
#include "cgmath/Color.h"
#include "cgmath/Tuple.h"
#include "util/math.h"

// Our values as the render library takes them.
namespace engine {

// Each row holds three matrix entries and then its component of the translation.
inline ccl::Transform ToCcl(const cgmath::Affine3d& transform) {
  const cgmath::Matrix3x3& m = transform.m;
  const cgmath::Vector3f& t = transform.t;
  return {{m(0, 0), m(0, 1), m(0, 2), t.x}, {m(1, 0), m(1, 1), m(1, 2), t.y}, {m(2, 0), m(2, 1), m(2, 2), t.z}};
}

inline ccl::float3 ToCcl(const cgmath::RgbColor<float>& color) { return {color.r, color.g, color.b}; }
inline ccl::float3 ToCcl(const cgmath::Tuple3<float>& tuple) { return {tuple.x, tuple.y, tuple.z}; }
inline ccl::float3 ToRadians(const cgmath::Tuple3<float>& degrees) {
  using cgmath::DegreesToRadians;
  return {DegreesToRadians(degrees.x), DegreesToRadians(degrees.y), DegreesToRadians(degrees.z)};
}

}  // namespace engine
