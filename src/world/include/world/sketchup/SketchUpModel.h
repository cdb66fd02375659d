#pragma once

#include <string>

#include "cgmath/Affine3d.h"
#include "util/Path.h"
#include "util/UUID.h"
#include "world/sketchup/SketchUpMesh.h"

namespace world {

// Context value: the model that is open in the host. While it is there, the program runs inside the host.
struct SketchUpModel {
  util::Path path;          // empty until the model is saved
  std::string json;         // the scene document that was stored with it
  util::UUID object_id{0};  // shows the loose geometry
  util::UUID mesh_id{0};
  SketchUpMesh mesh;
  cgmath::Transform3d edit_transform;  // of what is open for editing
};

}  // namespace world
