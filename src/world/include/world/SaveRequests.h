#pragma once

#include <memory>

#include "util/Path.h"
#include "world/PostProcessingResults.h"

// Context values that ask for the picture in a file. Each is erased when it was taken, also when saving fails.
namespace world {

struct SaveExrResultRequest {
  util::Path path;
  std::shared_ptr<const imaging::Image<unsigned short>> image;  // of the DenoiseOutput
};

struct SavePngResultRequest {
  util::Path path;
  ToneMappedResult result;
};

}  // namespace world
