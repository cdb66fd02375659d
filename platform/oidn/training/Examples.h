#pragma once

#include "CleanView.h"
#include "Random.h"
#include "Tape.h"
#include "View.h"

namespace oidn::training {

struct Example {
  Node noisy, clean;
};

// A piece of a view, turned, recoloured, and with anything from 4 samples a pixel to no noise at all.
Example MakeExample(const View& view, const CleanView& clean_view, Random& random);

}  // namespace oidn::training
