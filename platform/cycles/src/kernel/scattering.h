#pragma once

#include "kernel/closure.h"
#include "kernel/shading_point.h"

// Light on its way through a surface, for all closures of a list together. Transparency is not part of it.
namespace ccl {

struct Scattering {
  float3 value{};  // radiance towards the viewer for unit radiance from there, times the cosine
  float pdf = 0;   // with which SampleScattering finds the direction, per solid angle
};

// Mirrors and clear glass have no value in any direction: only sampling finds theirs.
Scattering EvaluateScattering(const ClosureList& list, const ShadingPoint& point, float3 outgoing);

struct ScatteringSample {
  float3 outgoing;
  float3 weight;  // value / pdf
  float pdf;      // infinite for mirrors
  uint32_t ray;   // RayKind bits of the bounce
  bool is_mirror;
};

// False when there is nothing to scatter or the sample was lost below the surface. `pick` chooses the closure.
bool SampleScattering(const ClosureList& list, const ShadingPoint& point, float pick, float2 u,
                      ScatteringSample& sample);

}  // namespace ccl
