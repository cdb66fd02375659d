/*
 * Fetches what the stages of the chain need from the world: settings components, and results or
 * flags kept in its context. The getters take a mutable world because the lookup behind them may
 * create the settings it doesn't find.
 */
#include "Settings.h"

#include "world/Find.h"
#include "world/rendering/PostProcessingResults.h"
#include "world/rendering/RenderMethod.h"

namespace postprocessing {

const world::ToneMappingData& GetToneMapping(world::World& world) {
  return world::FindOrCreateSettings<world::ToneMappingData>(world).Get<world::ToneMappingData>();
}

const world::BloomGlareData& GetBloomGlare(world::World& world) {
  return world::FindOrCreateSettings<world::BloomGlareData>(world).Get<world::BloomGlareData>();
}

const world::AutoExposureData& GetAutoExposure(world::World& world) {
  return world::FindOrCreateSettings<world::AutoExposureData>(world).Get<world::AutoExposureData>();
}

float GetExposure(world::World& world) {
  const auto* metered = world.ctx().find<world::AutoExposureResult>();
  // Both the result and the value in it may be absent. What counts is whether a value is there, so
  // a metered exposure of 0 stops still wins over the manual one.
  return metered && metered->exposure ? *metered->exposure : GetToneMapping(world).exposure;
}

bool UpdateDisableToneMapping(world::World& world) {
  const auto* render = world::FindNewest<world::RenderMethodData>(world);
  const bool disable = render && IsInfoPass(render->method);
  if (disable) {
    world.ctx().emplace<world::DisableToneMapping>();
  } else {
    world.ctx().erase<world::DisableToneMapping>();
  }
  return disable;
}

}  // namespace postprocessing
