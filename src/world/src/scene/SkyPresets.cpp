/*
 * Translates between named sky presets and the settings of a Nishita sky, in both directions and
 * from one table. Apply writes a row and the shared constants into the sky. Resolve checks the
 * constants first, then takes the first row that matches, and falls back to kCustom. As both use
 * the same values, a sky that Apply has just set resolves to the type it was given.
 */
#include "world/scene/SkyPresets.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

namespace world {

namespace {

using Type = SkyPresets::Type;

struct Preset {
  Type type;
  float air_density;
  float dust_density;
  bool sun_disk = true;
  float sun_size_degrees = 0.53f;
  float sun_intensity = 1.0f;
  std::optional<float> sun_elevation_degrees = {};  // the others keep the sun's position
};

// In the order in which they are recognised.
constexpr std::array kPresets = {
    Preset{Type::kClear, 0.6f, 0.15f},
    Preset{Type::kHazy, 2.06f, 3.84f},
    Preset{Type::kSoftLight, 0.85f, 0.375f, true, 1.0f, 0.4f},
    Preset{Type::kOvercast, 2.5f, 6.0f, false},
    Preset{Type::kGoldenHour, 0.96f, 0.54f, true, 0.53f, 1.0f, 8.0f},
    Preset{Type::kSunset, 1.51f, 1.815f, true, 0.53f, 1.0f, 1.5f},
    Preset{Type::kBlueHour, 0.63f, 0.135f, true, 0.53f, 1.0f, -4.0f},
};

// Apply writes these three for every preset and Resolve demands them, so a change to one of them
// alone makes a sky custom.
constexpr float kAltitude = 0.0f;
constexpr float kOzoneDensity = 3.0f;
constexpr float kPower = 1.2f;

// Gives null for a type without a row, such as kCustom.
const Preset* Find(Type type) {
  const auto found = std::ranges::find(kPresets, type, &Preset::type);
  return found == kPresets.end() ? nullptr : &*found;
}

// The tolerance is absolute: 0.6 and 0.6005 are close, 0.6 and 0.602 are not.
bool IsClose(float a, float b) { return std::abs(a - b) < 0.001f; }

bool Matches(const NishitaSky& sky, const Preset& preset) {
  if (sky.sun_disk != preset.sun_disk) return false;
  if (!IsClose(sky.air_density, preset.air_density) || !IsClose(sky.dust_density, preset.dust_density)) return false;
  // What a hidden sun looks like doesn't matter.
  if (!sky.sun_disk) return true;

  // A row without an elevation accepts any sun position. Moving the sun therefore leaves a clear
  // sky at kClear, but turns a sunset into kCustom once it is clearly away from 1.5 degrees.
  return IsClose(sky.sun_size_degrees, preset.sun_size_degrees) && IsClose(sky.sun_intensity, preset.sun_intensity) &&
         (!preset.sun_elevation_degrees || IsClose(sky.sun_elevation_degrees, *preset.sun_elevation_degrees));
}

}  // namespace

// A type without a row leaves the sky untouched and returns false.
bool SkyPresets::Apply(NishitaSky& sky, Type type) {
  const Preset* preset = Find(type);
  if (!preset) return false;

  sky.air_density = preset->air_density;
  sky.dust_density = preset->dust_density;
  sky.sun_disk = preset->sun_disk;
  sky.sun_size_degrees = preset->sun_size_degrees;
  sky.sun_intensity = preset->sun_intensity;
  sky.altitude = kAltitude;
  sky.ozone_density = kOzoneDensity;
  sky.power = kPower;
  if (preset->sun_elevation_degrees) sky.sun_elevation_degrees = *preset->sun_elevation_degrees;
  return true;
}

Type SkyPresets::Resolve(const NishitaSky& sky) {
  if (!IsClose(sky.power, kPower) || !IsClose(sky.ozone_density, kOzoneDensity) || !IsClose(sky.altitude, kAltitude)) {
    return Type::kCustom;
  }
  const auto found = std::ranges::find_if(kPresets, [&](const Preset& preset) { return Matches(sky, preset); });
  return found == kPresets.end() ? Type::kCustom : found->type;
}

bool SkyPresets::SetsSunElevation(Type type) {
  const Preset* preset = Find(type);
  return preset && preset->sun_elevation_degrees;
}

}  // namespace world
