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

}  // namespace world
