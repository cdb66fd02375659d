#pragma once

#include "util/Path.h"
#include "util/UUID.h"

namespace world {

// Asks for the pixels of a file: on an image entity for its own, on a texture or environment entity for an
// image to show.
struct ImageLoadRequest {
  util::Path path;
};

// Tag on an image texture: its image is to be read from its file anew. The texture keeps its settings.
struct ReloadImageTexture {};

// The file is being read. When several were asked for, this is the newest load, and only its result counts.
struct ImageLoadInProgress {
  util::UUID load;
};

}  // namespace world
