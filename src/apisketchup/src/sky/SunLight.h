/*
 * Builds the settings of a directional light that stands for a sun, and its placement from the
 * direction towards that sun.
 */
#pragma once

#include <string>
#include <utility>

#include "cgmath/Basis.h"
#include "world/scene/Light.h"

namespace su {

inline world::Light MakeSunLight(std::string name, float temperature_K) {
  return {.type = world::LightType::kDirectional,
          .data = world::DirectionalLight{},
          .name = std::move(name),
          .temperature = temperature_K};
}

// For a unit vector towards the sun.
inline world::LightToWorld GetSunTransform(const cgmath::Vector3f& direction) {
  return {{cgmath::BasisAroundZ(direction), {}}};
}

}  // namespace su
