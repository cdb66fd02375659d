#pragma once

#include <optional>
#include <vector>

#include "cgmath/Bounds.h"
#include "world/scatter/Scatter.h"

namespace world {

// A group or component instance that is selected in the host.
struct SketchUpSelectedInstance {
  ScatterRef instance;
  ScatterRef definition;
  std::optional<ScatterMaterialRef> material;  // painted on the instance
  bool top_level = false;                      // not inside another group or component
  std::optional<cgmath::Bounds3f> bounds;      // metres
};

// Context value: the host's selection, replaced as a whole.
struct SketchUpSelection {
  std::vector<SketchUpSelectedInstance> instances;

  bool HasTopLevelInstance() const;
};

}  // namespace world
