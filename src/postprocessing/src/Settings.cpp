#include "Settings.h"

#include "world/Find.h"
#include "world/rendering/PostProcessingResults.h"
#include "world/rendering/RenderMethod.h"

namespace postprocessing {
namespace {

template <class Settings>
const Settings& NewestOrDefault(world::World& world, world::Entity (*create)(world::World&, const Settings&)) {
  const auto* newest = world::FindNewest<Settings>(world);
  return newest ? *newest : create(world, {}).template Get<Settings>();
}

}  // namespace

const world::ToneMappingData& GetToneMapping(world::World& world) {
  return NewestOrDefault(world, world::CreateToneMappingEntity);
}

const world::BloomGlareData& GetBloomGlare(world::World& world) {
  return NewestOrDefault(world, world::CreateBloomGlareEntity);
}

const world::AutoExposureData& GetAutoExposure(world::World& world) {
  return NewestOrDefault(world, world::CreateAutoExposureEntity);
}

float GetExposure(world::World& world) {
  const auto* metered = world.ctx().find<world::AutoExposureResult>();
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
