#pragma once

#include "Collage.h"
#include "Examples.h"
#include "Random.h"

namespace oidn::training {

// Of a collage that fills a view, with room for the pixel filter.
constexpr int kFilterPoints = 8, kCollageSize = 2 * View::kSize + kFilterPoints - 2;

// Such a collage as a picture, with the noise that a path tracer would leave in it after 4 to 100,000 samples. Its
// target has none.
Example SimulateRender(const Collage& collage, Random& random);

}  // namespace oidn::training
