#pragma once

#include <array>

#include "kernel/guiding/guide.h"
#include "kernel/light/lights.h"

namespace ccl {

// How a surface looks for light. A rate is the chance that it sends a ray of that kind.
struct Strategy {
  const Lights* lights = nullptr;
  Receiver receiver;  // the surface
  const Region* region = nullptr;
  std::array<float, 2> light_rates{};  // by LightGroup
  float opening_rate = 0;
  float scatter_rate = 0;
  float guided_share = 0;  // of the scattered rays

  // With which pdf each technique finds a direction, its rate included: what the techniques are weighted by. A light
  // sample has `pdf` among those of its group.
  float LightPdf(LightGroup group, float pdf) const { return light_rates[group] * pdf; }
  float BackgroundPdf(float3 direction) const {
    return light_rates[kFarLights] > 0 ? LightPdf(kFarLights, lights->BackgroundPdf(receiver, direction)) : 0;
  }
  float TrianglePdf(const Hit& hit, float3 direction) const {
    return light_rates[kNearLights] > 0 ? LightPdf(kNearLights, lights->TrianglePdf(receiver, hit, direction)) : 0;
  }
  float OpeningPdf(float3 direction) const {
    return opening_rate > 0 ? opening_rate * region->openings->Pdf(direction) : 0;
  }
  float ScatterPdf(float3 direction, float bsdf_pdf) const {
    return scatter_rate * (guided_share > 0 ? mix(bsdf_pdf, region->scatter->Pdf(direction), guided_share) : bsdf_pdf);
  }
};

// The amount of light against which the noise of a pixel is seen. Tone curves are near to a square root, so it lies
// between the pixel's own and that of a typical one; in a picture that is noisy anyway a little more matters less.
// Nothing here depends on the exposure.
inline float NoiseScale(float pixel, const Guide& guide) {
  const float typical_pixel = 0.6f * guide.typical_light();
  return std::sqrt(std::max(pixel, 0.03f * typical_pixel) * typical_pixel) * std::clamp(guide.noise(), 1.0f, 3.0f);
}

// What a path knows when it arrives at a surface.
struct Arrival {
  float weight;       // what light on the surface adds to the pixel
  float noise_scale;  // of the pixel
  float matte_share;  // of the surface's samples; 0 if it lets light through
  bool is_first;      // the camera sees it, if only in mirrors and through glass
};

// Russian roulette for each kind of ray, by what it is expected to add to the pixel (Vorba and Křivánek, 2016; Rath and
// others, 2022). A training path has to find out what that is, and sends them all.
inline Strategy ChooseStrategy(const Region& region, const Lights& lights, const Receiver& receiver,
                               const Arrival& arrival, bool is_training) {
  // A ray is always sent if it brings this share of the noise scale. Shadow rays cost less than a path that goes on.
  constexpr float kWorthShadowRay = 0.15f, kWorthScattering = 0.3f;

  // Light that training has missed must still be found, and not too rarely. The first surface leaves nothing out:
  // its rays are stratified over the samples of the pixel.
  const float least = arrival.is_first ? 1 : (is_training ? 10 : 0.25f) * arrival.weight;
  const float scale = arrival.weight / arrival.noise_scale;
  const auto rate = [&](float light) { return std::min(std::max(least, light * scale), 1.0f); };

  Strategy strategy{.lights = &lights, .receiver = receiver, .region = &region};
  if (lights.Has(kFarLights)) strategy.light_rates[kFarLights] = rate(region.far_light / kWorthShadowRay);
  if (lights.Has(kNearLights)) strategy.light_rates[kNearLights] = rate(region.near_light / kWorthShadowRay);
  if (region.openings && arrival.matte_share > 0) {
    // Scattered rays find the sky too, so this ray may well be left out.
    const float wanted = is_training ? 1 : region.sky_light * scale / kWorthShadowRay;
    strategy.opening_rate = wanted > 0.05f ? std::min(wanted, 1.0f) : 0;
  }
  strategy.scatter_rate = rate(region.scattered / kWorthScattering);
  strategy.guided_share = region.guided_share * arrival.matte_share;
  return strategy;
}

}  // namespace ccl
