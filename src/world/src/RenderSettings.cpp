/*
 * Creates nameless entities for the render settings. The functions differ only in the type they
 * pass to one shared template, which stores a copy as the entity's component.
 */
#include "world/AutoExposureData.h"
#include "world/BloomGlareData.h"
#include "world/RenderMethodData.h"
#include "world/ToneMappingData.h"
#include "world/World.h"

namespace world {

namespace {

// The component type is deduced from the argument, so a view of one settings type finds only the
// entities that were made for it.
template <class Settings>
Entity CreateSettingsEntity(World& world, const Settings& settings) {
  Entity entity = world.CreateEntity("");
  entity.Emplace<Settings>(settings);
  return entity;
}

}  // namespace

Entity CreateRenderMethodEntity(World& world, const RenderMethodData& render_method) {
  return CreateSettingsEntity(world, render_method);
}

Entity CreateToneMappingEntity(World& world, const ToneMappingData& tone_mapping) {
  return CreateSettingsEntity(world, tone_mapping);
}

Entity CreateBloomGlareEntity(World& world, const BloomGlareData& bloom_glare) {
  return CreateSettingsEntity(world, bloom_glare);
}

Entity CreateAutoExposureEntity(World& world, const AutoExposureData& auto_exposure) {
  return CreateSettingsEntity(world, auto_exposure);
}

}  // namespace world
