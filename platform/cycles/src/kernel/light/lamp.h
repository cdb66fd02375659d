#pragma once

#include "kernel/bsdf/closure.h"
#include "kernel/light/light_tree.h"
#include "kernel/scene_data.h"

namespace ccl {

// Distance of lights outside the scene.
constexpr float kFarAway = 1e30f;

// A light without triangles, prepared for sampling.
struct Lamp {
  LightType type;
  uint32_t visibility = 0;
  float3 position;
  Frame frame;                             // z: where it shines to; of distant lights: where they are
  float3 radiance;                         // less what `program` says; intensity or irradiance of lamps without a size
  const ShaderProgram* program = nullptr;  // of lamps that don't shine evenly
  Transform world_to_object;

  float radius = 0;              // points and spots, metres
  float one_minus_cos = 0;       // distant lights, of their radius
  float size_u = 0, size_v = 0;  // area lights, metres
  bool ellipse = false;
  float tan_spread = 0, spread_scale = 0;  // area lights with less than the full spread
  float cos_cone = -1, cone_scale = 0;     // spots: brightness rises from the edge of the cone inwards

  bool HasSize() const { return radius > 0 || one_minus_cos > 0 || size_u > 0; }
};

// The strength of a light is the power of a point in watts; a spot is such a point with a cone cut out of it, and
// narrowing that makes it no brighter. An area light of 1 watt sends 1/4 watt per steradian straight ahead, where 1/π
// would be its power: stored scenes and the lamps of other programs' files count on it. So do those without `normalize`
// for each square metre. Of distant lights the strength is the irradiance in watts per square metre.
//
// Returns how the lamp looks from afar, without intensity when it doesn't shine. For distant lights the intensity is
// the irradiance that they bring.
Emitter MakeLamp(const LightData& light, const ShaderProgram& program, Lamp& lamp);

// A point of the lamp as seen from somewhere. The pdf is per solid angle; lamps without a size have none.
struct LampPoint {
  float3 direction;  // towards the lamp
  float distance = 0;
  float pdf = 0;
};
bool SampleLamp(const Lamp& lamp, const Receiver& receiver, float2 u, LampPoint& point);

// Where a ray from the receiver meets the lamp, and the pdf with which SampleLamp finds that.
bool IntersectLamp(const Lamp& lamp, const Receiver& receiver, float3 from, float3 direction, LampPoint& point);

// Radiance that arrives, or irradiance of lamps without a size.
float3 LampRadiance(const Lamp& lamp, float3 from, const LampPoint& point, ClosureList& scratch);

}  // namespace ccl
