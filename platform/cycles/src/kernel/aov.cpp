/*
 * Follows one camera ray to the first surface that is not a cut-out and returns the property there
 * that the film's pass asks for. Each round of SampleAov intersects, runs the surface's shader
 * into the closure list of the caller's space and either answers or steps behind the surface. The
 * filter gathers the faces passed so far, so that later rounds do not meet them again.
 */
#include "kernel/aov.h"

#include "kernel/geometry/ray_offset.h"
#include "kernel/integrator.h"
#include "kernel/transmittance.h"
#include "svm/program.h"

namespace ccl {
namespace {

// The normals that the closures use, so with bump and normal maps.
float3 ShadingNormal(const ClosureList& closures, const ShadingPoint& point) {
  float3 sum{};
  for (int i = 0; i < closures.size; ++i) {
    // Closures count by their weight summed over the channels; when nothing adds up, the plain
    // normal stands in.
    sum += closures.closures[i].frame.z * reduce_add(closures.closures[i].weight);
  }
  return safe_normalize(sum, point.normal);
}

// What comes through whatever is near in a direction chosen with the cosine of the normal; 1 when nothing is.
float Openness(const RenderScene& scene, const ShadingPoint& point, float2 u, ClosureList& scratch) {
  Ray ray;
  ray.direction = FrameAround(point.normal).ToWorld(SquareToCosineHemisphere(u));
  ray.origin = OffsetRayOrigin(point, ray.direction);
  ray.far_distance = scene.data->integrator.ao_distance;
  // The directions are already distributed by the cosine, so the plain average needs no further
  // weight.
  return average(Transmittance(scene, ray, {}, scratch));
}

}  // namespace

float3 SampleAov(const RenderScene& scene, Ray ray, const Sampler& sampler, ShadingSpace& space) {
  const PassType pass = scene.data->film.pass;
  ClosureList& closures = space.closures;
  closures.min_alpha = 0;

  struct Filter final : HitFilter {
    explicit Filter(const RenderScene& asking) : scene(asking) {}
    bool LetsThrough(const Hit& hit) override { return passed.Holds(hit, scene.ProgramOf(hit.instance, hit.triangle)); }
    const RenderScene& scene;
    PassedFaces passed;
  } filter(scene);
  // With a limit of 0 one surface is still looked at; when the limit runs out among cut-outs, the
  // result is black.
  for (int surface = 0; surface <= scene.data->integrator.max_transparent_bounce; ++surface) {
    Hit hit;
    if (!scene.geometry->Intersect(ray, kSeenByCamera, hit, filter.passed.IsEmpty() ? nullptr : &filter)) {
      // Has to come before the test of the pass, as it gets the closure list from which `aov` is
      // then read.
      const float3 color = scene.lights.background().Radiance(ray.direction, kRayCamera, closures);
      if (pass == PassType::kAovColor) return closures.aov;
      return pass == PassType::kAlbedo && !scene.data->background.transparent ? color : float3{0, 0, 0};
    }

    scene.flush_lights.PutInFront(scene, ray, kSeenByCamera, filter, hit);
    const ShaderProgram& program = scene.ProgramOf(hit.instance, hit.triangle);
    ShadingPoint point = scene.surfaces.Shade(ray, hit, program, scene.pixel_footprint * hit.distance);
    point.ray = kRayCamera;
    point.ray_length = hit.distance;
    closures.Clear();
    closures.wants_bsdf = true;
    EvaluateShader(program, point, closures);

    // Cut-outs show what is behind them.
    if (reduce_add(closures.transparency) > 1.5f) {
      // Reached when the mean transparency of the three channels is above one half.
      filter.passed.GoThrough(hit, program, point, ray);
      continue;
    }
    switch (pass) {
      case PassType::kCombined:
        break;
      case PassType::kAmbientOcclusion:
        return make_float3(Openness(scene, point, sampler.Get(1)[kSampleBsdfDirection], space.lights));
      case PassType::kPosition:
        return point.position;
      case PassType::kNormal:
        return ShadingNormal(closures, point);
      case PassType::kUv:
        return {point.uv.x, point.uv.y, 1};
      case PassType::kAovColor:
        return closures.aov;
      case PassType::kAlbedo:
        return closures.albedo + closures.emission;  // lamps and the sky look as they are
    }
    return {0, 0, 0};
  }
  return {0, 0, 0};
}

}  // namespace ccl
