/*
 * Maps a type of light to the icon and names shown for it, in one constexpr function without
 * state.
 */
#pragma once

#include "world/scene/Light.h"

namespace gui {

// How the interface shows a type of light.
struct LightTypeLook {
  const char* glyph;
  const char* label;
  const char* short_label;
};

constexpr LightTypeLook GetLook(world::LightType type) {
  switch (type) {
    case world::LightType::kArea:
      return {"\uE379", "Area Light", "Area"};
    case world::LightType::kDirectional:
      return {"\uE17A", "Directional Light", "Directional"};
    case world::LightType::kPoint:
      return {"\uE1C1", "Point Light", "Point"};
    case world::LightType::kSpot:
      return {"\uE527", "Spotlight", "Spot"};
  }
  // Reached only by a value without a case; leaving out a default lets compilers warn about a
  // missing enumerator.
  return {"\uE1C1", "Unknown", "Unknown"};
}

}  // namespace gui
