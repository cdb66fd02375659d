#pragma once

#include "imaging/ToneMappingData.h"
#include "world/EnumNames.h"
#include "world/Forward.h"

// The names of the enumerations are looked up where these are declared.
namespace imaging {

using world::from_json;
using world::to_json;

constexpr auto GetEnumNames(ToneMappingOperator) {
  using enum ToneMappingOperator;
  return std::to_array<world::EnumName<ToneMappingOperator>>({{kReinhard, "Reinhard"},
                                                              {kLinear, "Linear"},
                                                              {kACES, "ACES"},
                                                              {kFilmic, "Filmic"},
                                                              {kPbrNeutral, "PbrNeutral"}});
}

constexpr auto GetEnumNames(BackplateType) {
  using enum BackplateType;
  return std::to_array<world::EnumName<BackplateType>>({{kCheckers, "Checkers"}, {kNone, "None"}});
}

}  // namespace imaging

namespace world {

using imaging::BackplateType;
using imaging::ToneMappingData;
using imaging::ToneMappingOperator;

// Context value: while it is there, the picture is shown without tone mapping.
struct DisableToneMapping {};

Entity CreateToneMappingEntity(World& world, const ToneMappingData& tone_mapping);

struct AutoExposureData {
  bool enabled = false;
  float compensation = 0.0f;  // stops

  friend bool operator==(const AutoExposureData&, const AutoExposureData&) = default;
};

Entity CreateAutoExposureEntity(World& world, const AutoExposureData& auto_exposure);

// Light that spills over the edges of what is bright: a halo, and the rays of a star.
struct BloomGlareData {
  bool enable = false;
  float bloom_power = 0.0f;
  float glare_power = 0.0f;
  int glare_ray_count = 6;
  float glare_angle = 0.0f;  // degrees
  float glare_blur = 0.5f;

  friend bool operator==(const BloomGlareData&, const BloomGlareData&) = default;
};

Entity CreateBloomGlareEntity(World& world, const BloomGlareData& bloom_glare);

}  // namespace world
