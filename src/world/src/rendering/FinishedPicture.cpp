/*
 * Answers whether the picture on hand is complete and whether it still matches the scene. All of
 * it is read from the world's context and pending components; nothing is changed.
 */
#include "world/rendering/FinishedPicture.h"

#include "world/Dirty.h"
#include "world/World.h"
#include "world/app/AppRequests.h"
#include "world/images/ImageLoadRequest.h"
#include "world/rendering/EngineState.h"

namespace world {

const ToneMappedResult* FindFinishedPicture(const World& world) {
  const auto* picture = world.ctx().find<ToneMappedResult>();
  if (!picture || picture->stats.target_samples == 0) return nullptr;
  // With 64 of 128 samples there is no finished picture yet.
  if (picture->stats.samples < picture->stats.target_samples || picture->stats.denoising_pending) return nullptr;

  const auto* exposure = world.ctx().find<AutoExposureResult>();
  // While exposure is still metering, the brightness may change.
  return exposure && exposure->metering ? nullptr : picture;
}

bool IsImporting(const World& world) {
  return world.ctx().contains<SceneImportRequest>() || world.ctx().contains<DisplaySceneLoaderRequest>();
}

bool IsUpToDate(const World& world, const PathTraceOutputStats& frame) {
  // Without a submitted level no frame counts as current.
  const auto* submitted = world.ctx().find<SubmittedSceneUpdateLevel>();
  return submitted && frame.scene_update_level == submitted->level && world.view<Dirty>().empty() &&
         world.view<ImageLoadRequest>().empty() && world.view<ImageLoadInProgress>().empty() && !IsImporting(world);
}

}  // namespace world
