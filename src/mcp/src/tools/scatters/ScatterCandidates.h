#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <vector>

#include "cgmath/Bounds.h"
#include "util/UUID.h"
#include "world/scatter/Scatter.h"

// What of the SketchUp model can take part in a scatter.
namespace mcp {

// A group or component instance at the top of the model.
struct ScatterSurfaceInfo {
  world::ScatterRef ref;
  std::string definition_name;
  bool is_group = false;
  cgmath::Bounds3f bounds;
  std::set<util::UUID> materials;  // of its faces

  const std::string& GetName() const { return ref.name.empty() ? definition_name : ref.name; }
};

// A component definition.
struct ScatterObjectInfo {
  world::ScatterRef ref;
  std::uint64_t instances_in_model = 0;  // at its top
  cgmath::Bounds3f bounds;               // of one of these; empty when none has geometry
};

// Fails the call in a scene that is no SketchUp model.
void RequireSketchUpModel(const world::World& world);

// Those with geometry, the largest footprint first.
std::vector<ScatterSurfaceInfo> CollectScatterSurfaces(const world::World& world);

// By name.
std::vector<ScatterObjectInfo> CollectScatterObjects(const world::World& world);

}  // namespace mcp
