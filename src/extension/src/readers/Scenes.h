#pragma once

#include "SketchUpAPI/sketchup.h"
#include "world/sketchup/SketchUpScenes.h"

namespace api {

// The C API doesn't tell a scene's times, so the scripts do.
world::SketchUpScene ConvertScene(SUSceneRef scene, double delay_time, double transition_time);

// What can't be read counts as zero or false.
world::PageOptions ReadPageOptions(SUModelRef model);

}  // namespace api
