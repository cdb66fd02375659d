#pragma once

#include "Random.h"

namespace ccl {
class Scene;
}

namespace oidn::training {

// Fills an empty scene with a room or a place in the open, with lamps and things, and points the camera at a detail, as
// if the picture were a piece of a large one.
void MakeRandomScene(Random& random, ccl::Scene& scene);

}  // namespace oidn::training
