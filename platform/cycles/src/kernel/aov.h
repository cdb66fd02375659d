#pragma once

#include "kernel/render_scene.h"
#include "kernel/sampling/sampler.h"

namespace ccl {

struct ShadingSpace;

// What an AOV (arbitrary output variable), a pass other than the picture itself, shows where a camera ray meets the
// scene: a property of the surface there.
float3 SampleAov(const RenderScene& scene, Ray ray, const Sampler& sampler, ShadingSpace& space);

}  // namespace ccl
