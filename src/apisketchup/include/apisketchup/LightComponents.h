#pragma once

#include <string_view>
#include <utility>

#include "world/scene/Light.h"

namespace su {

// An instance of a component definition with one of these names is a light.
inline constexpr std::pair<std::string_view, world::LightType> kLightDefinitions[] = {
    {"Lumentide-area-light", world::LightType::kArea},
    {"Lumentide-directional-light", world::LightType::kDirectional},
    {"Lumentide-point-light", world::LightType::kPoint},
    {"Lumentide-spot-light", world::LightType::kSpot},
};

}  // namespace su
