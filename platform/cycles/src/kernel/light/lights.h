#pragma once

#include <memory>
#include <vector>

#include "kernel/light/environment_light.h"
#include "kernel/light/lamp.h"
#include "kernel/light/mesh_lights.h"

namespace ccl {

// The MIS weight of a sample that other techniques could have found too (Veach and Guibas, 1995).
inline float PowerHeuristic(float pdf, float other, float third = 0) {
  if (!(other + third > 0)) return 1;
  return 1 / (1 + sqr(other / pdf) + sqr(third / pdf));
}

struct LightSample {
  float3 direction;
  float distance = 0;
  float3 light{};  // radiance divided by the pdf, or irradiance of lamps without a size
  float pdf = 0;   // per solid angle; 0 for lamps without a size, which scattered rays never meet
  bool is_background = false;
};

// Lights are sampled in two groups, since nothing tells beforehand which counts more: indoors the sun mostly doesn't.
enum LightGroup { kFarLights, kNearLights };

// Every source of light: lamps, emissive triangles and the background.
class Lights {
 public:
  Lights(const SceneData& scene, const Surfaces& surfaces, std::shared_ptr<const EnvironmentLight> background,
         const Lights* previous);

  bool Has(LightGroup group) const { return group == kFarLights ? has_far_ : !tree_.empty(); }

  // A place on one of the lights of a group, chosen by what it may bring to the receiver. False when nothing does.
  bool Sample(LightGroup group, const Receiver& receiver, float pick, float2 u, ClosureList& scratch,
              LightSample& sample) const;

  // With which pdf Sample finds what a scattered ray from the receiver met.
  float TrianglePdf(const Receiver& receiver, const Hit& hit, float3 direction) const;
  float BackgroundPdf(const Receiver& receiver, float3 direction) const;

  // Rays see lamps, but pass through them. Calls `visit(light, group, pdf)` for those on the way, with the pdf with
  // which Sample finds them.
  template <typename Visit>
  void VisitLampsAlong(const Ray& ray, uint32_t visibility, const Receiver& receiver, ClosureList& scratch,
                       Visit visit) const {
    if (!(lamp_visibility_ & visibility)) return;
    const auto meet = [&](const Lamp& lamp, LightGroup group, auto chance) {
      LampPoint point;
      if (!(lamp.visibility & visibility) || !IntersectLamp(lamp, receiver, ray.origin, ray.direction, point)) return;
      if (point.distance <= ray.near_distance || point.distance > ray.far_distance) return;
      const float3 light = LampRadiance(lamp, ray.origin, point, scratch);
      if (!is_zero(light)) visit(light, group, point.pdf * chance());
    };

    if (ray.far_distance >= kFarAway) {
      for (const DistantLamp& distant : distant_) {
        meet(distant.lamp, kFarLights, [&] { return distant.Importance(receiver) / FarImportance(receiver); });
      }
    }
    tree_.VisitAlong(ray.origin, ray.direction, [&](uint32_t emitter) {
      if (emitter >= lamps_.size()) return;
      meet(lamps_[emitter], kNearLights, [&] { return tree_.Probability(receiver, emitter); });
    });
  }

  const EnvironmentLight& background() const { return *background_; }
  const MeshLights& mesh_lights() const { return mesh_lights_; }
  bool HasSameEmitters(const Lights& other) const { return emitters_ == other.emitters_; }

 private:
  struct DistantLamp {
    Lamp lamp;
    float irradiance;

    float Importance(const Receiver& receiver) const;
  };
  // Of the background and the distant lamps together.
  float FarImportance(const Receiver& receiver) const;
  bool SampleFar(const Receiver& receiver, float pick, float2 u, ClosureList& scratch, LightSample& sample) const;
  bool SampleNear(const Receiver& receiver, float pick, float2 u, ClosureList& scratch, LightSample& sample) const;

  const Surfaces* surfaces_;
  std::vector<const ShaderProgram*> programs_;
  std::shared_ptr<const EnvironmentLight> background_;
  std::vector<DistantLamp> distant_;
  std::vector<Lamp> lamps_;  // the first emitters of the tree
  MeshLights mesh_lights_;   // the others
  std::vector<Emitter> emitters_;
  LightTree tree_;
  uint32_t lamp_visibility_ = 0;  // of all lamps with a size
  bool has_far_ = false;
};

}  // namespace ccl
