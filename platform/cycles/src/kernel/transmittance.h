#pragma once

#include "kernel/geometry/ray_offset.h"
#include "kernel/render_scene.h"

namespace ccl {

// The share of light that gets through along a shadow ray, which passes holes and is tinted by glass.
float3 Transmittance(const RenderScene& scene, const Ray& ray, const PassedFaces& passed, ClosureList& scratch);

}  // namespace ccl
