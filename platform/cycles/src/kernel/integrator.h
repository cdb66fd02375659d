#pragma once

#include "kernel/render_scene.h"
#include "kernel/sampler.h"

namespace ccl {

// Memory that a thread needs for shading.
struct ShadingSpace {
  ClosureList closures;  // of the surface that a path is at
  ClosureList lights;    // of others that it looks at from there
};

// One sample of a pixel for the film's pass: premultiplied colour and alpha. `place` is as for CameraRay.
float4 SamplePixel(const RenderScene& scene, float2 place, const Sampler& sampler, ShadingSpace& space);

// Independent decisions that a sampler is asked for. Those of a path repeat at every surface.
enum SamplePurpose : uint32_t {
  kSampleFilter,
  kSampleLens,
  kSampleLightPlace,
  kSampleLightChoice,  // y: roulette of faint lights
  kSampleScatterPlace,
  kSampleScatterChoice,  // y: transparency and roulette
  kSamplePurposeCount,
};

}  // namespace ccl
