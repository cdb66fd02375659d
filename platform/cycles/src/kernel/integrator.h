#pragma once

#include "kernel/guiding/guide.h"
#include "kernel/render_scene.h"
#include "kernel/sampling/sampler.h"

namespace ccl {

// Visibility bits of instances and lamps.
constexpr uint32_t kSeenByCamera = 1, kSeenByOthers = 0x7fe;

// Memory that a thread needs for shading.
struct ShadingSpace {
  ClosureList closures;  // of the surface that a path is at
  ClosureList lights;    // of others that it looks at from there
};

// Where a sample of the image begins: as for CameraRay.
struct CameraSample {
  float2 place, lens;
  Sampler sampler;
};

// Takes samples for the film's pass: premultiplied colour and alpha. Up to TracedGeometry::kPacket neighbours go
// together.
void TakeSamples(const RenderScene& scene, const Guide& guide, const CameraSample* samples, int count,
                 ShadingSpace& space, float4* colors);

// Follows a path only to learn from it, and appends what it found.
void TraceTrainingPath(const RenderScene& scene, const Guide& guide, const CameraSample& sample, ShadingSpace& space,
                       std::vector<PathVertex>& vertices);

// What the points of a sampler are for: those of step 0 for the camera, of all others for one surface each.
enum CameraDecision { kSamplePlace, kSampleLens, kSampleFilter };
enum SurfaceDecision {
  kSampleLightPoint,
  kSampleLightChoice,  // y: roulette of light samples
  kSampleBsdfDirection,
  kSampleBsdfLobe,  // x: reflection or refraction; y: transparency and roulette
};

}  // namespace ccl
