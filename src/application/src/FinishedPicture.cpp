/*
 * Decides from the results in the world's context whether the tone mapped picture is final.
 */
#include "FinishedPicture.h"

#include "world/World.h"

namespace application {

const world::ToneMappedResult* FindFinishedPicture(const world::World& world) {
  const auto* picture = world.ctx().find<world::ToneMappedResult>();
  if (!picture || picture->stats.target_samples == 0) return nullptr;
  // With a target of 64, 63 samples give null, and so do 64 while denoising is pending.
  if (picture->stats.samples < picture->stats.target_samples || picture->stats.denoising_pending) return nullptr;

  const auto* exposure = world.ctx().find<world::AutoExposureResult>();
  // Without an exposure result there is no metering to wait for.
  return exposure && exposure->metering ? nullptr : picture;
}

}  // namespace application
