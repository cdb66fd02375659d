#pragma once

#include <vector>

#include "Random.h"

namespace oidn::training {

// What a point of a collage shows. Each kind of light has noise of its own.
struct CollagePoint {
  ccl::float3 albedo;
  float ambient = 1, direct = 1;
  float visibility = 1;  // of the direct light
  float noisiness = 1;   // a factor of the variance
};

// A picture without noise that costs milliseconds where a render costs seconds: shaded, textured shapes that cover each
// other and cast shadows. It is a dead leaves model (Lee et al., 2001; to train denoisers, Achddou et al., 2021). A
// pixel has 2 x 2 points.
struct Collage {
  int size = 0;
  std::vector<CollagePoint> points;  // row by row
};

Collage PaintCollage(int size, Random& random);

}  // namespace oidn::training
