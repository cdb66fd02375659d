#pragma once

#include <optional>
#include <string>

#include "cgmath/Affine3d.h"
#include "world/sketchup/SketchUpIds.h"

// Skatter is a plug-in of the host that places copies of components in named compositions.
namespace world {

struct SkatterInstance {
  cgmath::Affine3d transform = cgmath::kIdentityTransform;  // relative to the model
  std::optional<SketchUpMaterialId> material_id;
};

// Component of the instance entities that stand for such copies.
struct SkatterCompositionId {
  std::string name;
};

}  // namespace world
