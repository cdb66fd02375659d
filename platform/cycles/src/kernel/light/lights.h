#pragma once

#include <memory>
#include <vector>

#include "kernel/light/environment_light.h"
#include "kernel/light/lamp.h"
#include "kernel/light/mesh_lights.h"

namespace ccl {

// The MIS weight of a sample that another technique could have found too (Veach and Guibas, 1995).
inline float PowerHeuristic(float pdf, float other) {
  if (!(other > 0)) return 1;
  const float ratio = other / pdf;
  return 1 / (1 + ratio * ratio);
}

struct LightSample {
  float3 direction;
  float distance = 0;
  float3 light{};  // radiance divided by the pdf, or irradiance of lamps without a size
  float pdf = 0;   // per solid angle; 0 for lamps without a size, which scattered rays never meet
};

// Every source of light: lamps, emissive triangles and the background.
class Lights {
 public:
  Lights(const SceneData& scene, const Surfaces& surfaces, std::shared_ptr<const EnvironmentLight> background,
         const Lights* previous);

  // A place on one of the lights, chosen by what it may bring to the receiver. False when nothing does.
  bool Sample(const Receiver& receiver, float pick, float2 u, ClosureList& scratch, LightSample& sample) const;

  // With which pdf Sample finds what a scattered ray from the receiver met.
  float TrianglePdf(const Receiver& receiver, const Hit& hit, float3 direction) const;
  float BackgroundPdf(const Receiver& receiver, float3 direction) const;

  // Rays see lamps, but pass through them. Sums the light of those on the way, weighted against Sample by the pdf
  // with which the ray itself was sampled.
  float3 LampsAlong(const Ray& ray, uint32_t visibility, const Receiver& receiver, float pdf,
                    ClosureList& scratch) const;

  const EnvironmentLight& background() const { return *background_; }

  // Whether so many lights compete for each sample that the choice makes most of the noise.
  bool AreMany() const { return are_many_; }

 private:
  struct DistantLamp {
    Lamp lamp;
    float irradiance;

    float Importance(const Receiver& receiver) const;
  };
  // What the groups of lights may bring to a place; their chances follow from it.
  struct Shares {
    float background, distant, local;
    float Sum() const { return background + distant + local; }
  };
  Shares ShareOut(const Receiver& receiver) const;

  const Surfaces* surfaces_;
  std::vector<const ShaderProgram*> programs_;
  std::shared_ptr<const EnvironmentLight> background_;
  std::vector<DistantLamp> distant_;
  std::vector<Lamp> lamps_;  // the first emitters of the tree
  MeshLights mesh_lights_;   // the others
  std::vector<Emitter> emitters_;
  LightTree tree_;
  uint32_t lamp_visibility_ = 0;  // of all lamps with a size
  bool are_many_ = false;
};

}  // namespace ccl
