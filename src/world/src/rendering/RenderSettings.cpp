/*
 * Creates one entity for each group of render settings: render method, tone mapping, bloom glare
 * and auto exposure. The functions share no state and can be called in any order, as each one just
 * hands its data to CreateEntityWith.
 */
#include "CreateEntityWith.h"
#include "world/rendering/AutoExposureData.h"
#include "world/rendering/BloomGlareData.h"
#include "world/rendering/RenderMethodData.h"
#include "world/rendering/ToneMappingData.h"

namespace world {

Entity CreateRenderMethodEntity(World& world, const RenderMethodData& render_method) {
  return CreateEntityWith(world, render_method);
}

Entity CreateToneMappingEntity(World& world, const ToneMappingData& tone_mapping) {
  return CreateEntityWith(world, tone_mapping);
}

Entity CreateBloomGlareEntity(World& world, const BloomGlareData& bloom_glare) {
  return CreateEntityWith(world, bloom_glare);
}

Entity CreateAutoExposureEntity(World& world, const AutoExposureData& auto_exposure) {
  return CreateEntityWith(world, auto_exposure);
}

}  // namespace world
