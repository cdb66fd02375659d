// What the stages of the chain read from the scene.
#pragma once

#include "world/Dirty.h"
#include "world/World.h"
#include "world/rendering/PostProcessing.h"

namespace postprocessing {

// The newest settings count. A scene without any gets the defaults.
const world::ToneMappingData& GetToneMapping(world::World& world);
const world::BloomGlareData& GetBloomGlare(world::World& world);
const world::AutoExposureData& GetAutoExposure(world::World& world);

template <class Settings>
bool AreDirty(const world::World& world) {
  return !world.view<const Settings, const world::Dirty>().empty();
}

// In stops: the metered exposure while there is one, else the manual one.
float GetExposure(world::World& world);

// Information views show data instead of light. Keeps the DisableToneMapping flag in step with the render method, and
// returns whether it is set.
bool UpdateDisableToneMapping(world::World& world);

}  // namespace postprocessing
