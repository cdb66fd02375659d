#pragma once

#include "kernel/bsdf/closure.h"
#include "kernel/geometry/shading_point.h"

// The BSDF: light on its way through a surface, for all closures of a list together. Transparency is not part of it.
namespace ccl {

struct BsdfValue {
  float3 value{};        // radiance towards the viewer for unit radiance from there, times the cosine
  float pdf = 0;         // with which SampleBsdf finds the direction, per solid angle
  float glossy_pdf = 0;  // the part of it that makes a glossy bounce
};

// Mirrors and clear glass have no value in any direction: only sampling finds theirs.
BsdfValue EvaluateBsdf(const ClosureList& list, const ShadingPoint& point, float3 outgoing);

struct BsdfSample {
  float3 outgoing;
  float3 weight;     // value / pdf
  float pdf;         // infinite for mirrors
  uint32_t ray = 0;  // RayKind bits of the bounce
  bool is_delta;
};

// False when there is nothing to scatter or the sample was lost below the surface. `u` chooses the closure too, which
// keeps the directions stratified; `pick` chooses between reflection and refraction.
bool SampleBsdf(const ClosureList& list, const ShadingPoint& point, float pick, float2 u, BsdfSample& sample);

}  // namespace ccl
