#pragma once

#include "Node.h"
#include "Random.h"
#include "View.h"

namespace oidn::training {

struct Example {
  Node noisy{View::kSize, View::kSize, 4}, target{View::kSize, View::kSize, 4};
};

// Noise2Noise (Lehtinen et al., 2018): some of a view's renders are the input, the others the target.
Example SplitRenders(const View& view, Random& random);

// Data augmentation: mirrors and turns both pictures, swaps and tints their colours and changes their exposure.
Example Augment(const Example& example, Random& random);

}  // namespace oidn::training
