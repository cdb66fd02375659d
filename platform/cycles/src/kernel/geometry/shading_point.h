#pragma once

#include <cstdint>

#include "util/types.h"

namespace ccl {

// What kind of ray met the surface, as bits.
enum RayKind : uint32_t {
  kRayCamera = 1 << 0,
  kRayShadow = 1 << 1,
  kRayReflection = 1 << 2,    // after any reflecting bounce, diffuse ones included
  kRayTransmission = 1 << 3,  // after any bounce to the other side
  kRayDiffuse = 1 << 4,       // after a diffuse or translucent bounce
  kRayGlossy = 1 << 5,        // after a glossy or refracting bounce
};

// As which ray a surface asks lights for what they send it: they must answer the same when a scattered ray finds them.
inline constexpr uint32_t kRayToLight = kRayReflection | kRayDiffuse;

// Everything that a shader program can ask about the place it shades. Surfaces, lights and the background share it;
// the members after `uv` are filled in only for programs that declare their use.
struct ShadingPoint {
  float3 position;          // world space; on the background the direction of view
  float3 normal;            // interpolated, unit, on the viewer's side
  float3 geometric_normal;  // of the triangle, unit, on the viewer's side
  float3 incoming;          // unit, from the point towards the viewer
  float2 uv;

  uint32_t ray = 0;      // RayKind bits
  float ray_length = 0;  // from where the ray last scattered; transparent surfaces don't count
  bool back_facing = false;
  // The triangle stands for a curved surface that only reflects: light arrives from wherever the interpolated normal
  // faces, also from below the triangle's own plane.
  bool is_curved = false;

  const Transform* object_to_world = nullptr;  // surfaces only
  float3 object_position;
  float3 object_normal;    // interpolated, unit, the mesh's own side
  float3 object_incoming;  // lights only: `incoming` in the light's frame

  float3 tangent;  // world space, along u, unit; zero when the mesh has none
  // What the colours of a normal map stand for: along u, along v and outwards, as they lie in the world. The object's
  // transform may have stretched and skewed them. Zero when the mesh has no tangents.
  float3 map_axes[3];

  // How the place changes over a pixel, in two directions along the surface: bump maps evaluate their height there.
  struct Change {
    float3 position;
    float3 object_position;
    float2 uv;
  };
  Change dx, dy;
};

}  // namespace ccl
