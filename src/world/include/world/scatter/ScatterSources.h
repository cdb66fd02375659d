#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "cgmath/Bounds.h"
#include "util/UUID.h"
#include "world/scatter/Scatter.h"

namespace world {

struct ScatterSurfaceSource {
  std::size_t input_index = 0;
  std::vector<util::UUID> objects;    // the object entities that make up the surface
  std::vector<util::UUID> materials;  // the materials that it is restricted to
  std::size_t missing_materials = 0;  // how many of those weren't found

  friend bool operator==(const ScatterSurfaceSource&, const ScatterSurfaceSource&) = default;
};

struct ScatterObjectSource {
  std::size_t input_index = 0;
  util::UUID mesh_id{0};
  cgmath::Bounds3f bounds;  // of the mesh, metres

  friend bool operator==(const ScatterObjectSource&, const ScatterObjectSource&) = default;
};

// What the inputs of a scatter stand for in this world. Written by whoever mirrors the host's model, which raises
// `version` with every change of the rest.
struct ScatterSources {
  std::vector<ScatterInput> inputs;  // as they were when they were looked up
  std::vector<ScatterSurfaceSource> surfaces;
  std::vector<ScatterObjectSource> objects;
  std::vector<bool> resolved;  // for each input, whether it was found
  std::uint64_t version = 0;
};

}  // namespace world
