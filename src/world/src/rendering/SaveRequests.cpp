/*
 * Queues a save of the current render by leaving a request in the world's context. True means that
 * the request was placed, not that a file was written.
 */
#include "world/rendering/SaveRequests.h"

#include <spdlog/spdlog.h>

#include "util/Text.h"
#include "world/World.h"

namespace world {

bool RequestSaveResult(World& world, const util::Path& path) {
  // Any other extension, even .jpg, leads to the PNG request below.
  if (util::GetLowerCaseExtension(path) == ".exr") {
    const auto* result = world.ctx().find<DenoiseOutput>();
    if (result && result->image) {
      world.ctx().emplace<SaveExrResultRequest>(path, result->image);
      return true;
    }
    spdlog::error("No render result available for EXR save");
    return false;
  }

  const auto* result = world.ctx().find<ToneMappedResult>();
  if (result && result->output.texture) {
    world.ctx().emplace<SavePngResultRequest>(path, *result);
    return true;
  }
  spdlog::error("No tone mapped result available for PNG save");
  return false;
}

}  // namespace world
