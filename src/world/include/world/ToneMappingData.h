#pragma once

#include "imaging/ToneMappingData.h"
#include "world/Forward.h"

namespace world {

using imaging::BackplateType;
using imaging::ToneMappingData;
using imaging::ToneMappingOperator;

// Context value: while it is there, the picture is shown without tone mapping.
struct DisableToneMapping {};

Entity CreateToneMappingEntity(World& world, const ToneMappingData& tone_mapping);

}  // namespace world
