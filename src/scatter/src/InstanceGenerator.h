#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "PreparedSurface.h"
#include "cgmath/Affine3d.h"
#include "world/scatter/Scatter.h"

namespace scatter {

struct GeneratorInput {
  const PreparedSurface& surface;
  std::span<const float> weights;  // how often each object is picked compared with the others
  const world::Scatter& settings;
};

struct GeneratedInstances {
  std::vector<cgmath::Affine3d> transforms;
  std::vector<std::uint16_t> source_index;  // for each transform, which of the weights it belongs to
  float surface_area = 0.0f;                // square metres
  float effective_density = 0.0f;           // aimed at, in copies per square metre
};

// Strews copies over a surface. What a triangle gets depends on its shape and place, the settings and the weights
// alone: a scatter looks the same after every reload, on every machine.
GeneratedInstances GenerateInstances(const GeneratorInput& input);

}  // namespace scatter
