#pragma once

#include <optional>
#include <string_view>
#include <utility>

#include "world/scene/Light.h"

namespace su {

// Which light the instances of a component definition with this name are, if any. To the name of a copy SketchUp adds
// "#1" and the like by itself: when a light is made unique, or pasted into a model that has one already.
inline std::optional<world::LightType> FindLightType(std::string_view definition_name) {
  constexpr std::pair<std::string_view, world::LightType> kLights[] = {
      {"Lumentide-area-light", world::LightType::kArea},
      {"Lumentide-directional-light", world::LightType::kDirectional},
      {"Lumentide-point-light", world::LightType::kPoint},
      {"Lumentide-spot-light", world::LightType::kSpot},
  };
  for (const auto& [name, type] : kLights) {
    if (!definition_name.starts_with(name)) continue;
    const std::string_view rest = definition_name.substr(name.size());
    const bool is_copy = rest.size() > 1 && rest[0] == '#' && rest.find_first_not_of("0123456789", 1) == rest.npos;
    if (rest.empty() || is_copy) return type;
  }
  return std::nullopt;
}

}  // namespace su
