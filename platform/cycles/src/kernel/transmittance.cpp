/*
 * Follows a shadow ray and multiplies up what the surfaces on it let through. Transmittance hands
 * the geometry a TintedShadow, whose LetsThrough judges the hits and stops the light with false.
 * If nothing stops it, the gathered tint is the answer.
 */
#include "kernel/transmittance.h"

#include "kernel/integrator.h"
#include "svm/program.h"

namespace ccl {
namespace {

// Multiplies up what the surfaces between a place and a light let through.
class TintedShadow final : public HitFilter {
 public:
  TintedShadow(const RenderScene& scene, const Ray& ray, const PassedFaces& passed, ClosureList& scratch)
      : scene_(scene),
        ray_(ray),
        passed_(passed),
        scratch_(scratch),
        surfaces_left_(scene.data->integrator.max_transparent_bounce) {}

  bool LetsThrough(const Hit& hit) override {
    const ShaderProgram& program = scene_.ProgramOf(hit.instance, hit.triangle);
    if (passed_.Holds(hit, program)) return true;
    // Faces already passed return above and use up nothing. With a limit of 2, two transparent
    // surfaces pass and the third blocks.
    if (!program.has_transparency || surfaces_left_-- <= 0) return false;
    scene_.surfaces.ShadeThrough(ray_, hit, program, kRayShadow, hit.distance, scratch_);
    tint *= scratch_.transparency;
    return reduce_max(tint) > 1e-5f;
  }

  float3 tint{1, 1, 1};

 private:
  const RenderScene& scene_;
  const Ray& ray_;
  const PassedFaces& passed_;
  ClosureList& scratch_;
  int surfaces_left_;
};

}  // namespace

float3 Transmittance(const RenderScene& scene, const Ray& ray, const PassedFaces& passed, ClosureList& scratch) {
  // With no transparency and no passed faces there is nothing to filter, so the plain test is
  // enough.
  if (!scene.has_transparency && passed.IsEmpty()) {
    return make_float3(scene.geometry->IsOccluded(ray, kSeenByOthers) ? 0.0f : 1.0f);
  }
  TintedShadow shadow(scene, ray, passed, scratch);
  return scene.geometry->IsOccluded(ray, kSeenByOthers, &shadow) ? float3{0, 0, 0} : shadow.tint;
}

}  // namespace ccl
