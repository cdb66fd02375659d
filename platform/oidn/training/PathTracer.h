#pragma once

#include "Random.h"
#include "Scene.h"
#include "Vec.h"

namespace oidn::training {

// One estimate of the light that comes from the direction, by path tracing with next-event estimation.
Vec EstimateRadiance(const Scene& scene, Vec origin, Vec direction, Random& random);

}  // namespace oidn::training
