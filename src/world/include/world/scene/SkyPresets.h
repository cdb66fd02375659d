#pragma once

#include <cstdint>

#include "world/scene/Environment.h"

namespace world {

struct SkyPresets {
  enum class Type : std::uint32_t {
    kCustom = 0,  // no preset
    kClear = 1,
    kHazy = 2,
    kOvercast = 3,
    kSoftLight = 4,
    kGoldenHour = 5,
    kSunset = 6,
    kBlueHour = 7,
  };

  // False, and nothing changes, for a value that is no preset.
  static bool Apply(NishitaSky& sky, Type type);

  // The preset whose values the sky has.
  static Type Resolve(const NishitaSky& sky);

  // The weather presets leave the sun where it is.
  static bool SetsSunElevation(Type type);
};

}  // namespace world
