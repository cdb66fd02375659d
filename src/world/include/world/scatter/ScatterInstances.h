#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "cgmath/Affine3d.h"
#include "world/scatter/Scatter.h"
#include "world/scatter/ScatterSources.h"

namespace world {

// The copies that a scatter was turned into. Render snapshots share it: it never changes once it is published.
struct ScatterInstanceData {
  std::vector<ScatterObjectSource> sources;
  std::vector<cgmath::Affine3d> transforms;  // one a copy
  std::vector<std::uint16_t> source_index;   // one a copy, into `sources`
};

// Component of a scatter, written by the scatter system.
struct ScatterInstances {
  std::shared_ptr<const ScatterInstanceData> data;  // null until the first generation
  std::optional<Scatter> settings;                  // from which the data was generated
  float effective_density = 0.0f;                   // copies per square metre
  float surface_area = 0.0f;                        // square metres
  float generation_ms = 0.0f;
};

}  // namespace world
