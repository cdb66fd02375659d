#include "Settings.h"

#include "world/PostProcessingResults.h"
#include "world/RenderMethodData.h"

namespace postprocessing {
namespace {

template <class Settings>
const Settings& NewestOr(world::World& world, world::Entity (*create)(world::World&, const Settings&)) {
  const auto view = world.view<Settings>();
  return view.empty() ? create(world, {}).template Get<Settings>() : view.template get<Settings>(view.front());
}

}  // namespace

const world::ToneMappingData& GetToneMapping(world::World& world) {
  return NewestOr(world, world::CreateToneMappingEntity);
}

const world::BloomGlareData& GetBloomGlare(world::World& world) {
  return NewestOr(world, world::CreateBloomGlareEntity);
}

const world::AutoExposureData& GetAutoExposure(world::World& world) {
  return NewestOr(world, world::CreateAutoExposureEntity);
}

float GetExposure(world::World& world) {
  const auto* metered = world.ctx().find<world::AutoExposureResult>();
  return metered && metered->exposure ? *metered->exposure : GetToneMapping(world).exposure;
}

bool UpdateDisableToneMapping(world::World& world) {
  const auto methods = world.view<const world::RenderMethodData>();
  const bool disable =
      !methods.empty() && IsInfoPass(methods.get<const world::RenderMethodData>(methods.front()).method);
  if (disable) {
    world.ctx().emplace<world::DisableToneMapping>();
  } else {
    world.ctx().erase<world::DisableToneMapping>();
  }
  return disable;
}

}  // namespace postprocessing
