#pragma once

#include "SketchUpAPI/sketchup.h"
#include "world/sketchup/SketchUpShadows.h"

namespace api {

// A key that is missing counts as zero or false, except the direction of the sun, which must be there.
world::SketchUpShadows ConvertShadows(SUShadowInfoRef shadows);

}  // namespace api
