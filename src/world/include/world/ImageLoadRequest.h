#pragma once

#include "util/Path.h"

namespace world {

// Asks for the pixels of a file: on an image entity for its own, on a texture entity for an image to show.
struct ImageLoadRequest {
  util::Path path;
};

// Tag: the image is being read.
struct ImageLoadInProgress {};

}  // namespace world
