#pragma once

#include <memory>
#include <string>

#include "util/Path.h"
#include "world/Forward.h"
#include "world/rendering/PostProcessingResults.h"

// Context values that ask for the picture in a file. Each is erased when it was taken, also when saving fails.
namespace world {

struct SaveExrResultRequest {
  util::Path path;
  std::shared_ptr<const imaging::Image<unsigned short>> image;  // of the DenoiseOutput
};

struct SaveProgress {
  enum class State { kWaiting, kSaved, kFailed };

  State state = State::kWaiting;
  std::string error;  // why it failed
};

struct SavePngResultRequest {
  util::Path path;
  ToneMappedResult result;
  std::shared_ptr<SaveProgress> progress;  // whoever gives one follows the save, and tells the user of its failure
};

// Asks for the present picture: for a path that ends in .exr the linear one, else the one that is shown. False, with a
// line in the log, when there is none yet.
bool RequestSaveResult(World& world, const util::Path& path);

}  // namespace world
