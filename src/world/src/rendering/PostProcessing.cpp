/*
 * Creates the entities that hold tone mapping, auto exposure and bloom glare settings, each by
 * passing its data to CreateEntityWith.
 */
#include "world/rendering/PostProcessing.h"

#include "CreateEntityWith.h"

namespace world {

Entity CreateToneMappingEntity(World& world, const ToneMappingData& tone_mapping) {
  return CreateEntityWith(world, tone_mapping);
}

Entity CreateAutoExposureEntity(World& world, const AutoExposureData& auto_exposure) {
  return CreateEntityWith(world, auto_exposure);
}

Entity CreateBloomGlareEntity(World& world, const BloomGlareData& bloom_glare) {
  return CreateEntityWith(world, bloom_glare);
}

}  // namespace world
