#pragma once

#include <array>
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

// How many samples of each group a surface takes on average.
using LightRates = std::array<float, 2>;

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

  // Rays see lamps, but pass through them. Sums the light of those on the way, weighted against Sample by the pdf
  // with which the ray itself was sampled.
  float3 LampsAlong(const Ray& ray, uint32_t visibility, const Receiver& receiver, float pdf, LightRates rates,
                    ClosureList& scratch) const;

  const EnvironmentLight& background() const { return *background_; }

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
