#pragma once

#include <vector>

#include "Random.h"

namespace oidn::training {

// What a pixel of a collage shows of each kind of light. Each kind has noise of its own.
struct CollagePixel {
  ccl::float3 ambient, direct;
  float visibility = 0;  // of the direct light
  float noisiness = 0;   // a factor of the variance
};

// A picture without noise that costs milliseconds where a render costs seconds: shaded, textured shapes that cover each
// other and cast shadows. It is a dead leaves model (Lee et al., 2001; to train denoisers, Achddou et al., 2021), seen
// through a pixel filter. Row by row.
using Collage = std::vector<CollagePixel>;

Collage PaintCollage(int size, Random& random);

}  // namespace oidn::training
