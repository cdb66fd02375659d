/*
 * Turns a conductor's refractive index and extinction into a base colour and an edge tint, each
 * channel by itself. The base colour is the exact reflectance seen straight on; the tint is what
 * Schlick's curve must be multiplied by to match the exact value near grazing.
 */
#include "updater/materials/F82TintConductor.h"

#include <algorithm>
#include <cmath>

namespace engine {

namespace {

// Unpolarised Fresnel reflectance of a conductor: "Memo on Fresnel equations", Sébastien Lagarde, 2013.
float ConductorReflectance(float cos_theta, float ior, float extinction) {
  const float cos2 = cos_theta * cos_theta;
  const float sin2 = 1 - cos2;

  const float t0 = ior * ior - extinction * extinction - sin2;
  const float a2_plus_b2 = std::sqrt(t0 * t0 + 4 * ior * ior * extinction * extinction);
  // Rounding can push the sum slightly below zero, which would make the root NaN.
  const float a = std::sqrt(std::max(0.0f, (a2_plus_b2 + t0) / 2));
  const float t1 = a2_plus_b2 + cos2;
  const float t2 = 2 * cos_theta * a;
  const float perpendicular = (t1 - t2) / (t1 + t2);

  const float t3 = cos2 * a2_plus_b2 + sin2 * sin2;
  const float t4 = t2 * sin2;
  const float parallel = perpendicular * (t3 - t4) / (t3 + t4);
  return (perpendicular + parallel) / 2;
}

}  // namespace

F82TintConductor ToF82TintConductor(const cgmath::Tuple3<float>& ior, const cgmath::Tuple3<float>& extinction) {
  // The cosine of about 82 degrees, the angle that gives the model its name.
  constexpr float kCosTheta = 1.0f / 7;

  F82TintConductor conductor;
  const auto convert = [&](float cgmath::Tuple3<float>::*channel) {
    const float straight_on = ConductorReflectance(1, ior.*channel, extinction.*channel);
    // For an index of 1.5 without extinction, straight_on is 0.04 and this is 0.04 + 0.96 * 0.463
    // = 0.484.
    const float schlick = straight_on + (1 - straight_on) * std::pow(1 - kCosTheta, 5.0f);
    conductor.base_color.*channel = straight_on;
    // A ratio above 1, where the exact reflectance exceeds Schlick's, is cut to 1.
    conductor.edge_tint.*channel =
        std::clamp(ConductorReflectance(kCosTheta, ior.*channel, extinction.*channel) / schlick, 0.0f, 1.0f);
  };
  convert(&cgmath::Tuple3<float>::x);
  convert(&cgmath::Tuple3<float>::y);
  convert(&cgmath::Tuple3<float>::z);
  return conductor;
}

}  // namespace engine
