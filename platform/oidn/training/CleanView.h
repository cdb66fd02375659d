#pragma once

#include <vector>

#include "View.h"

namespace oidn::training {

// RGB values of a view, row by row.
using Colors = std::vector<float>;

// What a view shows, in two estimates that know nothing of each other's samples: the noise that a network sees in the
// one must not stand in the other, or it would learn to keep it.
struct CleanView {
  Colors from_few;   // from all batches but the last
  Colors from_many;  // from the last
};

CleanView RemoveNoise(const View& view);

// Of batches from `first` to before `last`, weighed by their samples.
Colors Average(const View& view, int first, int last);

}  // namespace oidn::training
