#pragma once

#include "SketchUpAPI/sketchup.h"
#include "world/sketchup/SketchUpView.h"

namespace api {

world::SketchUpCameraType GetCameraType(bool perspective, bool two_point);

// The default camera for a null reference.
world::SketchUpCamera ConvertCamera(SUCameraRef camera);

}  // namespace api
