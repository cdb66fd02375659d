#pragma once

#include <cstdint>

// Plain records for vectors, transforms and half-float pixels. Arithmetic on them is in util/math.h.
namespace ccl {

struct float2 {
  float x = 0, y = 0;
  friend bool operator==(const float2&, const float2&) = default;
};

struct float3 {
  float x = 0, y = 0, z = 0;
  friend bool operator==(const float3&, const float3&) = default;
};

struct float4 {
  float x = 0, y = 0, z = 0, w = 0;
  friend bool operator==(const float4&, const float4&) = default;
};

inline float2 make_float2(float x, float y) { return {x, y}; }
inline float3 make_float3(float x, float y, float z) { return {x, y, z}; }
inline float3 make_float3(float value) { return {value, value, value}; }
inline float4 make_float4(float x, float y, float z, float w) { return {x, y, z, w}; }

// An affine transform by its three rows; w is the translation.
struct Transform {
  float4 x{1, 0, 0, 0};
  float4 y{0, 1, 0, 0};
  float4 z{0, 0, 1, 0};
  friend bool operator==(const Transform&, const Transform&) = default;
};

// One pixel of the display: four IEEE half floats.
struct half4 {
  std::uint16_t x = 0, y = 0, z = 0, w = 0;
};

}  // namespace ccl
